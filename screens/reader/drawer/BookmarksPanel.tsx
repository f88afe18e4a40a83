import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { ReaderDrawer } from "./ReaderDrawer.tsx";

export function BookmarksPanel() {
  const t = useT();
  const bookmarks = useReaderStore((state) => state.bookmarks);
  const loading = useReaderStore((state) => state.bookmarksLoading);
  return (
    <SidePanelFrame
      title={t("bookmarks.title")}
      count={loading ? undefined : String(bookmarks.length)}
      tourTarget="bookmark"
    >
      <ReaderDrawer chrome={false} content={{ kind: "bookmarks", loading, bookmarks }} />
    </SidePanelFrame>
  );
}

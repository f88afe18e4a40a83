import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Has a screen reader say which page was turned to. */
export function PageAnnouncement() {
  const t = useT();
  const page = useReaderStore((state) => state.currentPage?.pageNumber);
  return <output className="sr-only">{page && t("bookmarks.page", { page })}</output>;
}

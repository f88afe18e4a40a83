import { useT } from "#core/base/locale/translate.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { Bookmark } from "#core/data/backend/records/notes.ts";
import {
  bookmarkPage,
  deleteBookmark,
  goToBookmark,
  selectCurrentBookmark,
} from "#core/reader/bookmarks/bookmarkOps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { EntryRow } from "#design/controls/EntryRow.tsx";
import { Icon } from "#design/foundations/Icon.tsx";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { EmptyState } from "#design/pages/EmptyState.tsx";
import { ShelfSkeletonList } from "#design/shelf/BookshelfLoading.tsx";
import { closePanel } from "../panels/besidePage.ts";

const EXCERPT_CHARS = 80;

interface BookmarkListProps {
  loading: boolean;
  bookmarks: readonly Bookmark[];
}

export function BookmarkList({ loading, bookmarks }: BookmarkListProps) {
  const t = useT();
  const current = useReaderStore(selectCurrentBookmark);
  const paper = usePaper();
  if (loading) return <ShelfSkeletonList count={3} />;
  if (bookmarks.length === 0) {
    return <EmptyState size="sm" paper={paper} title={t("bookmarks.empty")} body={t("bookmarks.emptyHint")} />;
  }
  return (
    <ul data-testid="bookmark-list">
      {bookmarks.map((bookmark) => (
        <BookmarkItem key={bookmark.id} bookmark={bookmark} isCurrent={bookmark.id === current?.id} />
      ))}
    </ul>
  );
}

function BookmarkItem({ bookmark, isCurrent }: { bookmark: Bookmark; isCurrent: boolean }) {
  const t = useT();
  const locale = useLocaleStore((state) => state.locale);
  const page = useReaderStore((state) => bookmarkPage(bookmark, state.pageIndex));
  return (
    <EntryRow
      testId="bookmark-item"
      icon={<Icon name="bookmark" size={16} />}
      activeIcon={<Icon name="bookmark-check" size={16} />}
      active={isCurrent}
      title={bookmark.label || t("bookmarks.page", { page })}
      language={useReaderStore.getState().book?.language}
      subtitle={bookmark.anchorText?.slice(0, EXCERPT_CHARS)}
      meta={new Date(bookmark.createdAt).toLocaleDateString(locale)}
      onSelect={() => {
        goToBookmark(bookmark);
        closePanel();
      }}
      action={{
        icon: <Icon name="trash-2" size={14} />,
        label: t("reader.removeBookmark"),
        testId: "bookmark-delete-btn",
        onClick: () => void deleteBookmark(bookmark.id),
      }}
    />
  );
}

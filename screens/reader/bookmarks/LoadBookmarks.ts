import { useEffect } from "react";
import { loadBookmarks } from "#core/reader/bookmarks/bookmarkOps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Draws nothing: it has the bookmarks of the open book at hand, for all parts of the reader. */
export function LoadBookmarks(): null {
  const bookId = useReaderStore((state) => state.book?.id);
  useEffect(() => {
    if (bookId) void loadBookmarks(bookId);
  }, [bookId]);
  return null;
}

import { loadBookmarks } from "#core/reader/bookmarks/bookmarkOps.ts";
import { useRecordsOfBook } from "#core/reader/useRecordsOfBook.ts";

/** Draws nothing: it has the bookmarks of the open book at hand, for all parts of the reader. */
export function LoadBookmarks(): null {
  useRecordsOfBook(loadBookmarks);
  return null;
}

import { useLayoutEffect } from "react";
import { onAccountNews } from "#core/data/mirror/accountNews.ts";
import { isBookOpen } from "./isBookOpen.ts";
import { useReaderStore } from "./useReaderStore.ts";

/**
 * Calls `load` whenever a book is opened, and again when another computer has changed something that belongs to the
 * book.
 */
export function useRecordsOfBook(load: (bookId: string) => void): void {
  const bookId = useReaderStore((state) => state.book?.id);
  useLayoutEffect(() => {
    if (bookId) load(bookId);
  }, [bookId, load]);
  useLayoutEffect(
    () =>
      onAccountNews((changed) => {
        if (isBookOpen(changed)) load(changed);
      }),
    [load],
  );
}

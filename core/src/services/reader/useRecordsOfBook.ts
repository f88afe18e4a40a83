import { useLayoutEffect } from "react";
import { onAccountNews } from "#core/data/mirror/accountNews.ts";
import { isBookOpen } from "./isBookOpen.ts";
import { useReaderStore } from "./useReaderStore.ts";

/**
 * Loads what hangs on a book whenever one is opened, and again when it comes out that another computer has changed
 * something of it.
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

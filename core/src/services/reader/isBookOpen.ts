import { useReaderStore } from "./useReaderStore.ts";

/** For answers that come when their reader may have gone on to another book. */
export function isBookOpen(bookId: string): boolean {
  return useReaderStore.getState().book?.id === bookId;
}

import { useReaderStore } from "./useReaderStore.ts";

/** Whether the book is still open. To be asked when an answer comes for which the reader may not have waited. */
export function isBookOpen(bookId: string): boolean {
  return useReaderStore.getState().book?.id === bookId;
}

export const RECALL_QUERY = "recall";

/** The address that opens a book with its marks covered. */
export function recallBookPath(bookId: string): string {
  return `/read/${encodeURIComponent(bookId)}?${RECALL_QUERY}=1`;
}

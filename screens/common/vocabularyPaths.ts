export function vocabularyBookPath(bookId: string): string {
  return `/vocabulary/${encodeURIComponent(bookId)}`;
}

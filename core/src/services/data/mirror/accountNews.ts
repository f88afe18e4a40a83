type Listener = (bookId: string) => void;

const listeners = new Set<Listener>();

/** For what shows a book's records: another computer has changed them, which came out when a change was sent. */
export function onAccountNews(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function tellAccountNews(bookId: string): void {
  for (const listener of listeners) listener(bookId);
}

type Listener = (bookId: string) => void;

const listeners = new Set<Listener>();

/**
 * Registers a listener for books whose records another computer has changed, which comes out when a change of our own
 * is sent.
 */
export function onAccountNews(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function tellAccountNews(bookId: string): void {
  for (const listener of listeners) listener(bookId);
}

import type { SearchMatch } from "#core/reader/readerState.ts";

/** Full-text search in the open book. */
export interface SearchService {
  /** The book's sentences are being made anew: its index isn't ready. */
  markBuilding(): void;
  query(bookId: string, text: string): Promise<SearchMatch[]>;
}

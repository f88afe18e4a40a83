import type { SentenceRecord } from "../sentences/sentences.ts";

/** A sentence of the open book that a search has found. */
export interface SearchMatch {
  firstSentenceIdx: number;
  firstPage: number;
  rawStart: number;
  rawEnd: number;
  hitCount: number;
  pages: number[];
  context: string;
  /** Where the query stands in `context`. */
  matchOffsets: { start: number; length: number }[];
}

export interface SearchableBook {
  bookId: string;
  contentHash: string;
  language: string;
  /** Not asked when the book is attached and ready already. */
  sentencesProvider(): Promise<SentenceRecord[]>;
}

/** Full-text search in the open book. */
export interface SearchService {
  /** Settles when the book can be searched, or when another one has taken its place. */
  attachToBook(book: SearchableBook): Promise<void>;
  detach(): void;
  /** The book's sentences are being made anew: its index isn't ready. */
  markBuilding(): void;
  /** The best matches first; none for a blank text. Waits for an index that is being built. */
  query(bookId: string, text: string): Promise<SearchMatch[]>;
  isReady(bookId: string): boolean;
}

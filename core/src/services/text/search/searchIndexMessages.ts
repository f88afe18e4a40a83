import type { IndexedSentence, SearchSections } from "./BookSearchEngine.ts";
import type { FoundSentence } from "./rankHits.ts";

export interface IndexedText {
  language: string;
  sentences: readonly IndexedSentence[];
}

export type SearchIndexRequest =
  | ({ kind: "build" } & IndexedText)
  | ({ kind: "restore"; sections: SearchSections } & IndexedText)
  | { kind: "search"; query: string; maxHits: number }
  | { kind: "evict" };

/** What the worker answers to each kind. Null when a newer text has taken the place of the one asked about. */
export interface SearchIndexAnswers {
  /** What is to be stored. */
  build: SearchSections | null;
  restore: true | null;
  search: FoundSentence[] | null;
  evict: null;
}

export type ToSearchIndexWorker = SearchIndexRequest & { requestId: number };

export type FromSearchIndexWorker = { requestId: number } & (
  | { kind: "answer"; answer: SearchIndexAnswers[keyof SearchIndexAnswers] }
  | { kind: "error"; message: string }
);

import type { EnrichedSentence } from "../sentences/sentences.ts";
import type { IndexPart } from "./indexParts.ts";

/** What is shown of a text. In few pieces: thousands of sentences would hold up the page while they are copied. */
export interface ShownText {
  displayText: string;
  /** Where each sentence ends in `displayText`. */
  displayEnds: Uint32Array;
}

export function packSentences(sentences: readonly EnrichedSentence[]): ShownText {
  let end = 0;
  const displayEnds = Uint32Array.from(sentences, ({ displayText }) => (end += displayText.length));
  return { displayText: sentences.map(({ displayText }) => displayText).join(""), displayEnds };
}

export function unpackSentences({ displayText, displayEnds }: ShownText): { displayText: string }[] {
  return Array.from(displayEnds, (end, at) => ({ displayText: displayText.slice(displayEnds[at - 1] ?? 0, end) }));
}

/** An index as it is stored. */
export interface StoredIndex {
  parts: readonly IndexPart[];
  sentenceCount: number;
}

export type SearchIndexRequest =
  /** Has no index yet. */
  | ({ kind: "text"; language: string } & ShownText)
  /** Asks for the index of that text. */
  | { kind: "index" }
  | ({ kind: "import"; language: string } & StoredIndex)
  /** After a text or an index. `withQuery` are the sentences that have the query in them as it was typed. */
  | { kind: "search"; query: string; withQuery: readonly number[]; maxHits: number };

/** What the worker answers to each kind. */
export interface SearchIndexAnswers {
  text: null;
  index: StoredIndex;
  import: null;
  /** The numbers of the sentences found, the best first. Null when the book was left meanwhile. */
  search: number[] | null;
}

export type ToSearchIndexWorker = SearchIndexRequest & { requestId: number };

export type FromSearchIndexWorker = { requestId: number } & (
  | { kind: "answer"; answer: SearchIndexAnswers[keyof SearchIndexAnswers] }
  | { kind: "error"; message: string }
);

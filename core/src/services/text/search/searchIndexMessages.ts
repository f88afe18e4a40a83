import type { SentenceRecord } from "../sentences/sentences.ts";
import type { IndexedSentence } from "./BookSearchEngine.ts";
import type { IndexPart } from "./indexParts.ts";
import type { RankedHit } from "./rankHits.ts";

/** Sentences in few pieces: thousands of records would hold up the page while they are copied. */
export interface IndexedText {
  displayText: string;
  /** Where each sentence ends in `displayText`. */
  displayEnds: Uint32Array;
  rawStarts: Uint32Array;
}

export function packSentences(sentences: readonly SentenceRecord[]): IndexedText {
  const displayEnds = new Uint32Array(sentences.length);
  const rawStarts = new Uint32Array(sentences.length);
  let end = 0;
  for (const [at, { displayText, rawStart }] of sentences.entries()) {
    end += displayText.length;
    displayEnds[at] = end;
    rawStarts[at] = rawStart;
  }
  return { displayText: sentences.map(({ displayText }) => displayText).join(""), displayEnds, rawStarts };
}

export function unpackSentences(
  { displayText, displayEnds, rawStarts }: IndexedText,
  firstSentenceIdx: number,
): IndexedSentence[] {
  return Array.from(rawStarts, (rawStart, at) => ({
    sentenceIdx: firstSentenceIdx + at,
    rawStart,
    displayText: displayText.slice(displayEnds[at - 1] ?? 0, displayEnds[at]),
  }));
}

export type SearchIndexRequest =
  /** Comes first. */
  | { kind: "open"; language: string }
  /** The next piece of the text. The words of a new text are looked at as it comes. */
  | ({ kind: "text"; isNew: boolean } & IndexedText)
  /** The text is whole, and there is no index of it to import. */
  | { kind: "index" }
  | { kind: "export" }
  /** Null after the last part. */
  | { kind: "import"; part: IndexPart | null }
  | { kind: "search"; query: string; maxHits: number };

/** What the worker answers to each kind. */
export interface SearchIndexAnswers {
  open: null;
  text: null;
  index: null;
  /** The next part of a new index; null after the last. */
  export: IndexPart | null;
  import: null;
  /** Null when the book was left meanwhile. */
  search: RankedHit[] | null;
}

export type ToSearchIndexWorker = SearchIndexRequest & { requestId: number };

export type FromSearchIndexWorker = { requestId: number } & (
  | { kind: "answer"; answer: SearchIndexAnswers[keyof SearchIndexAnswers] }
  | { kind: "error"; message: string }
);

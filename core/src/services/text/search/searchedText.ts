import { type EnrichedSentence, sentencesWith } from "../sentences/sentences.ts";

/** What a search asks of the text itself. Its sentences are numbered from 0. */
export interface SearchedText {
  all(): Promise<readonly EnrichedSentence[]>;
  /** In the order of `numbers`. */
  sentencesAt(numbers: readonly number[]): Promise<EnrichedSentence[]>;
  /** The numbers of the first sentences that show this. */
  sentencesWith(shown: string, limit: number): Promise<number[]>;
}

/** A text whose sentences are all here, or are still coming in. */
export function textInMemory(sentences: readonly EnrichedSentence[]): SearchedText {
  return {
    all: async () => sentences,
    sentencesAt: async (numbers) => numbers.map((at) => sentences[at] as EnrichedSentence),
    sentencesWith: async (shown, limit) => sentencesWith(sentences, shown, limit),
  };
}

import { segmentSentences } from "./segmentSentences.ts";

const CONTEXT_MAX_CHARS = 500;

/** The first sentence in which a word occurs: the context it is looked up with. */
export function sentenceContaining(text: string, word: string): string | undefined {
  const wanted = word.toLowerCase();
  return segmentSentences(text)
    .find((sentence) => sentence.toLowerCase().includes(wanted))
    ?.trim()
    .slice(0, CONTEXT_MAX_CHARS);
}

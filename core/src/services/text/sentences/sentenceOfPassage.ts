import { onOneLine } from "./onOneLine.ts";
import { segmentSentences } from "./segmentSentences.ts";

/** The sentence of the texts that a selected passage lies in; the passage itself when it reaches further. */
export function sentenceOfPassage(selection: string, texts: readonly string[]): string {
  const passage = onOneLine(selection);
  for (const text of texts) {
    const sentence = segmentSentences(onOneLine(text)).find((candidate) => candidate.includes(passage));
    if (sentence) return sentence.trim();
  }
  return selection;
}

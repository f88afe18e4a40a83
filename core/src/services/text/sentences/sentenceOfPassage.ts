import { onOneLine } from "#core/base/language/onOneLine.ts";
import { sanitizeSentence } from "./sanitizeSentence.ts";
import { segmentSentences } from "./segmentSentences.ts";

/** The sentence of the texts that a selected passage lies in; the passage itself when it reaches further. */
export function sentenceOfPassage(selection: string, texts: readonly string[]): string {
  // A word of the page is known by its plain apostrophe.
  const plain = (text: string) => sanitizeSentence(text).displayText;
  const passage = plain(onOneLine(selection));
  for (const text of texts) {
    const sentence = segmentSentences(onOneLine(text)).find((candidate) => plain(candidate).includes(passage));
    if (sentence) return sentence.trim();
  }
  return selection;
}

import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";
import { wordTokensWithOffsets } from "../cues/wordTokensWithOffsets.ts";

/**
 * What of a book is spoken. Who makes the audio, who plans its parts and who looks for gaps in it all ask here: if they
 * differed, parts would be awaited that never come, or made again at each start.
 */
export function isSpoken(displayText: string): boolean {
  return displayText.trim() !== "";
}

/** Whether anything of a raw text is spoken. Looks word by word, as nearly always the first one tells. */
export function hasSpokenText(rawText: string): boolean {
  for (const [word] of rawText.matchAll(/\S+/g)) {
    if (isSpoken(sanitizeSentence(word).displayText)) return true;
  }
  return false;
}

/** Whether a raw text between two spoken ones holds a word of its own, apart from the rest of one that it begins with. */
export function hasSpokenWords(rawText: string): boolean {
  const { displayText } = sanitizeSentence(rawText.replace(/^[\p{L}\p{M}\p{N}&#;]+/u, ""));
  return wordTokensWithOffsets(displayText).length > 0;
}

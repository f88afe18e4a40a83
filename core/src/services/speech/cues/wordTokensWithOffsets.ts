import { isWordToken, splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";

export interface WordToken {
  text: string;
  displayStart: number;
}

/** The words of a display text, cut as the page cuts them: each is an element there. */
export function wordTokensWithOffsets(displayText: string): WordToken[] {
  const words: WordToken[] = [];
  let displayStart = 0;
  for (const text of splitWordTokens(displayText)) {
    if (isWordToken(text)) words.push({ text, displayStart });
    displayStart += text.length;
  }
  return words;
}

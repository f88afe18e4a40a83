import { patternOf } from "./patternOf.ts";

/** Of each pair of neighbouring letters but the first. */
export function withSwappedLetters(word: string): string[] {
  return Array.from({ length: Math.max(0, word.length - 2) }, (_, before) => {
    const at = before + 1;
    return word.slice(0, at) + word.charAt(at + 1) + word.charAt(at) + word.slice(at + 2);
  });
}

/** Whether a term is the word with one letter more, anywhere but in front. */
export function hasOneMore(term: string, word: string): boolean {
  if (term.length !== word.length + 1) return false;
  let same = 0;
  while (same < word.length && term.charCodeAt(same) === word.charCodeAt(same)) same += 1;
  return same > 0 && term.endsWith(word.slice(same));
}

/** Finds the word in a text, also as the beginning of another one or with its letters as above. */
export function traceOf(word: string): RegExp {
  const withOneMore = Array.from({ length: word.length - 1 }, (_, before) => {
    return `${patternOf(word.slice(0, before + 1))}[^]${patternOf(word.slice(before + 1))}`;
  });
  return new RegExp([...[word, ...withSwappedLetters(word)].map(patternOf), ...withOneMore].join("|"));
}

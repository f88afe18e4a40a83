import { type FoundWord, type Inset, isWord, ROUNDING_PX } from "./insets.ts";

const NO_MARKS: Inset = { width: 0, breaks: [], blur: 0 };

/** Gives learned insets without the widths of the words in them. A square is as wide as `em`. */
export function insetMarks(
  em: number,
  insets: ReadonlyMap<string, Inset>,
  widthOf: (word: string) => number,
): (inset: string, words: readonly FoundWord[]) => Inset | undefined {
  const known = new Map<string, Inset>();

  const takeWordsOut = ({ width, breaks, blur }: Inset, length: number, words: readonly FoundWord[]): Inset => {
    let isExact = blur <= ROUNDING_PX;
    const withoutWords = (x: number, at: number) => {
      const rest = words.reduce((sum, { standIn, end }) => (end <= at ? sum - widthOf(standIn) : sum), x);
      // Marks are as wide as a square, or half as wide.
      const inHalves = (Math.round((rest / em) * 2) * em) / 2;
      // With an `em` of 20, a rest of 30.02 becomes 30, while 33 stays and makes the inset
      // inexact.
      if (Math.abs(rest - inHalves) <= ROUNDING_PX) return inHalves;
      isExact = false;
      return rest;
    };
    const marks = {
      width: withoutWords(width, length),
      breaks: breaks.map(({ at, lineEnd, lineStart }) => ({
        at,
        lineEnd: withoutWords(lineEnd, at),
        lineStart: withoutWords(lineStart, at),
      })),
    };
    // Read only after all widths are done, since a single odd one keeps the blur.
    return { ...marks, blur: isExact ? 0 : blur };
  };

  return (inset, words) => {
    if (isWord(inset, words)) return NO_MARKS;
    const learned = insets.get(inset);
    if (!learned || words.length === 0) return learned;
    const marks = known.get(inset) ?? takeWordsOut(learned, inset.length, words);
    known.set(inset, marks);
    return marks;
  };
}

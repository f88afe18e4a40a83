import { CJK } from "#core/base/language/cjk.ts";
import type { Doubt } from "#core/text/ocr/ocrEngine.ts";

export interface FoundCharacter {
  character: string;
  /** The other readings with how likely each is in comparison: another letter, two letters, or none. */
  others: Map<string, number>;
}

/** Any letter but Chinese characters, which aren't letters of words. */
const LETTER = new RegExp(`[^${CJK}\\P{L}]`, "u");
const IN_WORD = new RegExp(`[^${CJK}\\P{L}]|\\d`, "u");
const LIKE_I = "1";
/** How many readings of a word are tried. Each letter that isn't clear doubles them. */
const MOST_READINGS = 40;
const LEAST_LIKELY = 0.002;

/** The words of a line that may be others. */
export function doubtsOf(line: readonly FoundCharacter[]): Doubt[] {
  const words: FoundCharacter[][] = [[]];
  for (const found of line) {
    if (IN_WORD.test(found.character)) words.at(-1)?.push(found);
    else words.push([]);
  }
  return words
    .map((word) => ({ word: word.map(({ character }) => character).join(""), others: otherReadings(word) }))
    .filter(({ word, others }) => others.length > 0 && (LETTER.test(word) || word === LIKE_I));
}

function otherReadings(word: readonly FoundCharacter[]): Doubt["others"] {
  let readings = [{ word: "", chance: 1 }];
  for (const { character, others } of word) {
    const characters = [[character, 1] as const, ...others];
    readings = readings
      .flatMap((start) =>
        characters.map(([next, chance]) => ({ word: start.word + next, chance: start.chance * chance })),
      )
      .filter(({ chance }) => chance >= LEAST_LIKELY)
      .sort((a, b) => b.chance - a.chance)
      .slice(0, MOST_READINGS);
  }
  const asRead = word.map(({ character }) => character).join("");
  return readings.filter((reading) => reading.word !== asRead);
}

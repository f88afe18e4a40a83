const WORD = /(?<=[^\S\n])[가-힣]+(?=[^가-힣\n])/g;
const LAST_WORD = /[가-힣]+$/;
const FIRST_WORD = /^[가-힣]+/;
const NEIGHBOURS = /([가-힣])(?=( ?)([가-힣]))/g;

/**
 * Screens broke Korean lines at any syllable and dropped the blank where one stood. The result tells whether a word goes on
 * from one line to the next, by the words and pairs of syllables that the text has within its lines.
 */
export function koreanWordTest(text: string): (line: string, next: string) => boolean {
  const counts = new Map<string, number>();
  const add = (key: string) => counts.set(key, (counts.get(key) ?? 0) + 1);
  const count = (key: string) => counts.get(key) ?? 0;
  for (const [word] of text.matchAll(WORD)) add(`${word}_`);
  for (const [, before = "", blank = "", after = ""] of text.matchAll(NEIGHBOURS)) {
    add(before + blank + after);
    add(`${before}${blank}|`);
    add(`|${blank}${after}`);
  }
  /** How often a syllable has a blank on one side, among all its places. */
  const blankShare = (withBlank: string, without: string) =>
    (count(withBlank) + 0.5) / (count(withBlank) + count(without) + 0.5);

  return (line, next) => {
    const [start = ""] = LAST_WORD.exec(line) ?? [];
    const [end = ""] = FIRST_WORD.exec(next) ?? [];
    if (start === "" || end === "") return false;
    const asOne = count(`${start}${end}_`);
    const asTwo = Math.min(count(`${start}_`), count(`${end}_`));
    if (asOne !== asTwo) return asOne > asTwo;
    const [before = "", after = ""] = [start.at(-1), end.charAt(0)];
    // For pairs that are rare elsewhere.
    const expected = 3 * blankShare(`${before} |`, `${before}|`) * blankShare(`| ${after}`, `|${after}`);
    return count(before + after) + 1 >= count(`${before} ${after}`) + expected;
  };
}

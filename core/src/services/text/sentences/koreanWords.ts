const NEIGHBOURS = /([가-힣])(?=( ?)([가-힣]))/g;

/**
 * Screens broke Korean lines at any syllable and dropped the blank where one stood. The result tells whether two syllables
 * that a line end parts belong to one word, by how often they do elsewhere in the text.
 */
export function koreanWordTest(text: string): (before: string, after: string) => boolean {
  const counts = new Map<string, number>();
  const add = (key: string) => counts.set(key, (counts.get(key) ?? 0) + 1);
  for (const [, before = "", blank = "", after = ""] of text.matchAll(NEIGHBOURS)) {
    add(before + blank + after);
    add(`${before}${blank}|`);
    add(`|${blank}${after}`);
  }
  const count = (key: string) => counts.get(key) ?? 0;
  /** How often a syllable has a blank on one side, among all its places. */
  const blankShare = (withBlank: string, without: string) =>
    (count(withBlank) + 0.5) / (count(withBlank) + count(without) + 0.5);

  return (before, after) => {
    // For pairs that are rare elsewhere.
    const expected = 2 * blankShare(`${before} |`, `${before}|`) * blankShare(`| ${after}`, `|${after}`);
    return count(before + after) + 1 >= count(`${before} ${after}`) + expected;
  };
}

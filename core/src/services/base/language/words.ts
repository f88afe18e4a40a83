/** Whether a typed answer is the word, apart from letter case and blanks around it. */
export function isSameWord(a: string, b: string): boolean {
  const comparable = (word: string) => withPlainApostrophes(word.trim().toLowerCase());
  return comparable(a) === comparable(b);
}

/** Books have curled apostrophes, keyboards straight ones. */
export function withPlainApostrophes(text: string): string {
  return text.replaceAll("’", "'");
}

/** The text in lower case, each unit at its place: "İ" alone would become two. */
export function toLowerCaseInPlace(text: string): string {
  return text.replaceAll("İ", "i").toLowerCase();
}

/** A letter or digit of a script that has blanks between words: in the others, words begin and end anywhere. */
const SIGN = String.raw`[[\p{L}\p{M}\p{N}]--[\u3000-\u9FFF]]`;
const WORD_BEFORE = new RegExp(`(?:${SIGN}+['’])*${SIGN}*$`, "v");
const WORD_AFTER = new RegExp(`^${SIGN}*(?:['’]${SIGN}+)*`, "v");
const ENDS_IN_WORD = new RegExp(`${SIGN}['’\\-]?$`, "v");
const BEGINS_IN_WORD = new RegExp(`^['’\\-]?${SIGN}`, "v");
/** As in "l’amour", whose second word can be taken by itself. */
const AFTER_ELISION = new RegExp(`^${SIGN}{3}`, "v");

/** Where the word begins that a passage from `at` on would cut. Of "rendez-vous", either word can be taken alone. */
export function wordStartBefore(text: string, at: number): number {
  const [before, after] = [text.slice(0, at), text.slice(at)];
  if (!BEGINS_IN_WORD.test(after) || (/['’]$/.test(before) && AFTER_ELISION.test(after))) return at;
  return at - (WORD_BEFORE.exec(before)?.[0].length ?? 0);
}

/** Where the word ends that a passage up to `at` would cut. */
export function wordEndAfter(text: string, at: number): number {
  if (!ENDS_IN_WORD.test(text.slice(0, at))) return at;
  return at + (WORD_AFTER.exec(text.slice(at))?.[0].length ?? 0);
}

/** Whether a segment is a word. The platform's segmenter misses some that have letters or digits alone. */
export function isWordLikeSegment(segment: Pick<Intl.SegmentData, "segment" | "isWordLike">): boolean {
  return segment.isWordLike === true || /[\p{L}\p{N}]/u.test(segment.segment);
}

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

/** Whether a segment is a word. The platform's segmenter misses some that have letters or digits alone. */
export function isWordLikeSegment(segment: Pick<Intl.SegmentData, "segment" | "isWordLike">): boolean {
  return segment.isWordLike === true || /[\p{L}\p{N}]/u.test(segment.segment);
}

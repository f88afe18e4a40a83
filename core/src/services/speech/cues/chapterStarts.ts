/** Where a part of a book begins that has a sound file of its own. */
export interface ChapterStart {
  chapterId: string;
  rawStart: number;
}

/** The part that a place in the book belongs to, 0 for a place before the first. */
export function chapterIndexAtRawOffset(chapters: readonly ChapterStart[], rawOffset: number): number {
  const after = chapters.findIndex(({ rawStart }) => rawStart > rawOffset);
  return Math.max(0, (after < 0 ? chapters.length : after) - 1);
}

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

/** The part that is heard from a page: the active one as long as some of it is there, or the one that the page begins in. */
export function chapterForPage(
  chapters: readonly ChapterStart[],
  page: { rawStart: number; rawEnd: number },
  activeChapterId: string | null,
): string | undefined {
  const active = chapters.findIndex(({ chapterId }) => chapterId === activeChapterId);
  const start = chapters[active]?.rawStart ?? Number.POSITIVE_INFINITY;
  const end = chapters[active + 1]?.rawStart ?? Number.POSITIVE_INFINITY;
  const isOnPage = start < page.rawEnd && end > page.rawStart;
  return chapters[isOnPage ? active : chapterIndexAtRawOffset(chapters, page.rawStart)]?.chapterId;
}

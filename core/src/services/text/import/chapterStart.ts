/** "Chapter 3", "3. Kapitel", "第三章" or a number alone, above the title. */
const CHAPTER_LABEL = /^(?:\p{L}+\s)?(?:\d+|[ivxlc]+)[.:]?(?:\s\p{L}+)?$|^第.{1,6}$/iu;

export const isChapterLabel = (line: string) => CHAPTER_LABEL.test(line.trim());

/** Where a chapter begins that has its number or a label above its title. `earliest` is where it may begin at all. */
export function chapterStart(text: string, title: number, earliest: number): number {
  const above = paragraphStart(text, title - 2);
  return above >= earliest && isChapterLabel(text.slice(above, title)) ? above : title;
}

export function paragraphStart(text: string, at: number): number {
  const breakBefore = at <= 0 ? -1 : text.lastIndexOf("\n\n", at - 1);
  return breakBefore < 0 ? 0 : breakBefore + 2;
}

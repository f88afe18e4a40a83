import { beginsLikeChapter } from "../chapters/headings.ts";

/** "Chapter 3", "Teil IV", "第三章" or a number alone, above the title; not "Civil War" or a year. */
const CHAPTER_LABEL =
  /^(?:\p{L}+ )?(?:\d{1,3}|(?=[ivxlc])c{0,3}(?:xc|xl|l?x{0,3})(?:ix|iv|v?i{0,3}))[.:]?$|^第.{1,6}$/iu;
/** "3. Kapitel", whereas "10. Files" is a title. */
const NUMBER_BEFORE_WORD = /^\d{1,3}\. (\p{L}+)$/u;
/** Longer lines are no labels. Whole paragraphs are asked about as well. */
const LONGEST_LABEL = 40;

export function isChapterLabel(line: string): boolean {
  if (line.length > LONGEST_LABEL) return false;
  const label = line.trim();
  const word = NUMBER_BEFORE_WORD.exec(label)?.[1];
  return word === undefined ? CHAPTER_LABEL.test(label) : beginsLikeChapter(`${word} 1`);
}

/** The place where a chapter begins, which may have its number above its title. `earliest` is where it may begin at all. */
export function chapterStart(text: string, title: number, earliest: number): number {
  const above = paragraphStart(text, title - 2);
  return above >= earliest && isChapterLabel(text.slice(above, title)) ? above : title;
}

export function paragraphStart(text: string, at: number): number {
  const breakBefore = at <= 0 ? -1 : text.lastIndexOf("\n\n", at - 1);
  return breakBefore < 0 ? 0 : breakBefore + 2;
}

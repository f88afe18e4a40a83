import type { TocEntry } from "#core/data/backend/records/books.ts";
import type { Heading } from "./htmlToText.ts";
import { plainLine } from "./markup.ts";

const LEVELS = [1, 2, 3, 4, 5, 6];
/** Fewer are the title of the book and its author's name. */
const FEWEST_CHAPTERS = 3;
/** On average. The sections of an article are shorter, and would each begin a page. */
const SHORTEST_CHAPTERS = 1500;
/** Longer ones are the parts of a book, which have chapters of their own. */
const LONGEST_CHAPTERS = 50_000;

/** The chapters of a book whose file has no table of contents: the highest headings of which there are several. */
export function headingsToc(text: string, headings: readonly Heading[]): TocEntry[] | undefined {
  const top = LEVELS.find((level) => headings.filter((heading) => heading.level === level).length >= FEWEST_CHAPTERS);
  if (top === undefined) return undefined;
  const downTo = (lowest: number) => headings.filter(({ level }) => level >= top && level <= lowest);
  const lowest = LEVELS.find((level) => level >= top && downTo(level).length * LONGEST_CHAPTERS >= text.length) ?? 6;
  const chapters = [downTo(lowest), downTo(top)].find(({ length }) => length * SHORTEST_CHAPTERS <= text.length);
  return chapters?.map(({ level, charOffset }) => {
    const end = text.indexOf("\n\n", charOffset);
    const title = plainLine(text.slice(charOffset, end < 0 ? undefined : end)) ?? "";
    return { title, level: level - top + 1, charOffset };
  });
}

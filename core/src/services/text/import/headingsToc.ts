import type { TocEntry } from "#core/data/backend/records.ts";
import type { Heading } from "./htmlToText.ts";
import { plainLine } from "./markup.ts";

/** Fewer are the title of the book and its author's name. */
const FEWEST_CHAPTERS = 3;
/** The sections of an article are shorter, and would each begin a page. */
const SHORTEST_CHAPTERS = 1500;

/** The chapters of a book whose file has no table of contents: the highest headings of which there are several. */
export function headingsToc(text: string, headings: readonly Heading[]): TocEntry[] | undefined {
  for (const level of [1, 2, 3, 4, 5, 6]) {
    const chapters = headings.filter((heading) => heading.level === level);
    if (chapters.length < FEWEST_CHAPTERS) continue;
    if (text.length < chapters.length * SHORTEST_CHAPTERS) return undefined;
    return chapters.map(({ charOffset }) => {
      const end = text.indexOf("\n\n", charOffset);
      return { title: plainLine(text.slice(charOffset, end < 0 ? undefined : end)) ?? "", level: 1, charOffset };
    });
  }
  return undefined;
}

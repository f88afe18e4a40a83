import type { TocEntry } from "#core/data/backend/records/books.ts";
import { LONGEST_ENTRY, titleWords } from "./lineIndex.ts";

const SHORTEST_LIST = 3;
/** At least so many of the listed titles come again; some are worded otherwise above their text. */
const LEAST_FOUND_SHARE = 0.5;

/** Leaves out the chapters of a printed table of contents without a heading: there they follow one another, to come again. */
export function withoutPrintedList(entries: readonly TocEntry[]): TocEntry[] {
  const isItem = entries.map(({ charOffset = 0 }, at) => {
    const next = entries[at + 1]?.charOffset ?? Number.POSITIVE_INFINITY;
    return next - charOffset <= LONGEST_ENTRY;
  });
  const listEnd = Math.max(0, isItem.indexOf(false));
  const titlesOf = (some: readonly TocEntry[]) => some.map(({ title }) => titleWords(title).join(" "));
  const later = new Set(titlesOf(entries.slice(listEnd)));
  const again = titlesOf(entries.slice(0, listEnd)).filter((title) => later.has(title));
  return listEnd >= SHORTEST_LIST && again.length >= listEnd * LEAST_FOUND_SHARE
    ? entries.slice(listEnd)
    : [...entries];
}

import type { TocEntry } from "#core/data/backend/records/books.ts";

/** A text with fewer letters may have a single chapter. */
const SHORTEST_BOOK = 20_000;
const TITLE_PAGE_SHARE = 0.05;

/** Whether a file's table of contents names more than the title page, which is all that some programs find. */
export function leadsIntoText(toc: readonly TocEntry[], text: string): boolean {
  return (
    text.length < SHORTEST_BOOK ||
    toc.some(({ charOffset }) => charOffset === undefined || charOffset > text.length * TITLE_PAGE_SHARE)
  );
}

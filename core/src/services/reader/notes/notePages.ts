import type { Note } from "#core/data/backend/records.ts";
import { type Page, type PageIndex, pageByRawOffset } from "#core/text/pages/pages.ts";

/** The notes whose passage begins on the page. One without a passage stays on the page where it was written. */
export function notesOnPage(notes: readonly Note[], { pageNumber, rawStart, rawEnd }: Page): Note[] {
  return notes.filter(({ startOffset, page }) =>
    startOffset === null ? page === pageNumber : startOffset >= rawStart && startOffset < rawEnd,
  );
}

/** Where a note is in the present layout; null while that isn't known. */
export function resolveNotePage({ startOffset }: Note, pageIndex: PageIndex | null): number | null {
  return startOffset === null || !pageIndex?.pages.length ? null : pageByRawOffset(pageIndex, startOffset);
}

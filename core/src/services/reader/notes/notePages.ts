import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { type Page, type PageIndex, pageByRawOffset } from "#core/text/pages/pages.ts";

/** The notes whose passage begins on the page. One without a passage stays on the page where it was written. */
export function notesOnPage(notes: readonly Note[], { pageNumber, rawStart, rawEnd }: Page): Note[] {
  return notes.filter(({ startOffset, page }) =>
    startOffset === null ? page === pageNumber : startOffset >= rawStart && startOffset < rawEnd,
  );
}

/** Where a note is in the present layout; null while that isn't known. */
export function resolveNotePage(note: Note, pageIndex: PageIndex | null): number | null {
  const { id: noteId, startOffset, page: storedPage } = note;
  const pages = pageIndex?.pages.length ?? null;
  clientLogger.info("[resolveNotePage] in", { noteId, startOffset, pages, storedPage });
  const page = startOffset === null || !pageIndex || !pages ? null : pageByRawOffset(pageIndex, startOffset);
  clientLogger.info("[resolveNotePage] out", { noteId, startOffset, page, pages });
  return page;
}

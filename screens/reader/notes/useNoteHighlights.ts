import { useMemo } from "react";
import type { Note } from "#core/data/backend/records/notes.ts";
import { notesOnPage } from "#core/reader/notes/notePages.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { Page } from "#core/text/pages/pages.ts";

/** The notes whose passages the page shows, by their ids; undefined for a page without any. */
export function useNoteHighlights(page: Page | null): ReadonlyMap<string, Note> | undefined {
  const notes = useReaderStore((state) => state.readingNotes);
  return useMemo(() => {
    const shown = page ? notesOnPage(notes, page) : [];
    return shown.length > 0 ? new Map(shown.map((note) => [note.id, note])) : undefined;
  }, [notes, page]);
}

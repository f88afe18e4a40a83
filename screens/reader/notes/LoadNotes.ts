import { loadNotesIntoStore } from "#core/reader/notes/bookNotes.ts";
import { useRecordsOfBook } from "#core/reader/useRecordsOfBook.ts";

/** Draws nothing: it has the notes of the open book at hand, for the page and the panel. */
export function LoadNotes(): null {
  useRecordsOfBook(loadNotesIntoStore);
  return null;
}

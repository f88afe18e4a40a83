import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadNotesIntoStore } from "#core/reader/notes/bookNotes.ts";
import { useRecordsOfBook } from "#core/reader/useRecordsOfBook.ts";

/** Draws nothing: it has the notes of the open book at hand, for the page and the panel. */
export function LoadNotes(): null {
  useRecordsOfBook(load);
  return null;
}

function load(bookId: string): void {
  loadNotesIntoStore(bookId).catch((error) =>
    clientLogger.report.error("[useNotes] loadNotes failed", error, { bookId }),
  );
}

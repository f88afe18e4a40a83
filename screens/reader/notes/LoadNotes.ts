import { useEffect } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadNotesIntoStore } from "#core/reader/notes/bookNotes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Draws nothing: it has the notes of the open book at hand, for the page and the panel. */
export function LoadNotes(): null {
  const bookId = useReaderStore((state) => state.book?.id);
  useEffect(() => {
    if (!bookId) return;
    loadNotesIntoStore(bookId).catch((error) =>
      clientLogger.report.error("[useNotes] loadNotes failed", error, { bookId }),
    );
  }, [bookId]);
  return null;
}

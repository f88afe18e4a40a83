import { useEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { backfillStoredEntries, loadVocabularyIntoStore } from "#core/study/vocabulary/bookVocabulary.ts";

/** Draws nothing: it has the marked words of the open book at hand, for all parts of the reader. */
export function LoadVocabulary(): null {
  const bookId = useReaderStore((state) => state.book?.id);
  const isLaidOut = useReaderStore((state) => state.paginationState === "ready");
  const entries = useReaderStore((state) => state.vocabularyEntries);
  useEffect(() => {
    if (bookId) void loadVocabularyIntoStore(bookId);
  }, [bookId]);
  useEffect(() => {
    if (isLaidOut && entries.length > 0) void backfillStoredEntries();
  }, [isLaidOut, entries]);
  return null;
}

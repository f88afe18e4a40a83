import { useEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { backfillStoredEntries, loadVocabularyIntoStore } from "#core/study/vocabulary/bookVocabulary.ts";

/** Has the marked words of the open book at hand, for all parts of the reader. */
export function BookVocabulary(): null {
  const bookId = useReaderStore((state) => state.book?.id);
  const isLaidOut = useReaderStore((state) => state.paginationState === "ready");
  const hasLostPlaces = useReaderStore((state) => state.vocabularyEntries.some(({ rawStart }) => rawStart === null));
  useEffect(() => {
    if (bookId) void loadVocabularyIntoStore(bookId);
  }, [bookId]);
  useEffect(() => {
    if (isLaidOut && hasLostPlaces) void backfillStoredEntries();
  }, [isLaidOut, hasLostPlaces]);
  return null;
}

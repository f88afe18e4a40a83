import { useCallback, useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { RecallBookCounts } from "#core/data/backend/records/preferences.ts";
import { getInkRepository } from "#core/data/repositories.ts";
import { sanitizeRecallKinds } from "../preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";

type CountCovers = (bookId: string, dueWords: number) => number;

/** Tells how much recall would cover in a book. */
export function useRecallBookCounts(): CountCovers {
  const [books, setBooks] = useState<ReadonlyMap<string, RecallBookCounts>>(new Map());
  const ownKinds = useReadingPrefsStore((state) => state.prefs.recallKinds);
  useEffect(() => {
    getInkRepository()
      .recallBooks()
      .then(({ books }) => setBooks(new Map(books.map((book) => [book.bookId, book]))))
      .catch((error) => clientLogger.report.warn("[recall] books load failed", error));
  }, []);
  return useCallback(
    (bookId, dueWords) => {
      const book = books.get(bookId);
      const kinds = sanitizeRecallKinds(book?.recallKinds) ?? ownKinds;
      const countOf = { circle: 0, underline: 0, highlight: 0, ...book, vocab: dueWords };
      return kinds.reduce((sum, kind) => sum + countOf[kind], 0);
    },
    [books, ownKinds],
  );
}

import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { readAccountShelf } from "#core/data/books/accountShelf.ts";
import { getVocabularyRepository } from "#core/data/repositories.ts";
import { normalizePos, POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import { countWordsElsewhere } from "#core/data/vocabulary/wordsElsewhere.ts";
import { unmarkVocabularyEntry } from "#core/study/vocabulary/vocabularyOps.ts";

interface BookWords {
  entries: VocabularyEntry[];
  /** How many words can be listed. */
  total: number;
  /** How many words the book has. */
  count: number;
  title: string;
  language: string;
}

const NOTHING: BookWords = { entries: [], total: 0, count: 0, title: "", language: "" };

/** One page of a book's words, by part of speech. */
export function useVocabDrill(bookId: string, page: number, pageSize: number) {
  const [words, setWords] = useState(NOTHING);
  const [loading, setLoading] = useState(true);
  const latestLoad = useRef(0);

  const load = useCallback(async () => {
    const own = ++latestLoad.current;
    setLoading(true);
    try {
      const loaded = await loadBookVocabularyPage(bookId, page, pageSize);
      if (own === latestLoad.current) setWords(loaded);
    } catch (error) {
      clientLogger.error("[vocabulary/bookId] load failed", error, { bookId });
    }
    if (own === latestLoad.current) setLoading(false);
  }, [bookId, page, pageSize]);
  useEffect(() => void load(), [load]);

  const { entries } = words;
  const grouped = useMemo(() => groupEntriesByPos(entries), [entries]);
  useEffect(() => {
    const rendered = grouped.reduce((sum, [, ofKind]) => sum + ofKind.length, 0);
    const categories = [...new Set(entries.map(({ posCategory }) => posCategory))];
    const fetched = entries.length;
    clientLogger.info("[useVocabDrill] grouped", { fetched, rendered, dropped: fetched - rendered, categories });
  }, [entries, grouped]);

  return {
    ...words,
    loading,
    grouped,
    async handleDelete(entryId: string) {
      if (await unmarkVocabularyEntry(entryId)) await load();
    },
  };
}

async function loadBookVocabularyPage(bookId: string, page: number, pageSize: number): Promise<BookWords> {
  const [{ entries, total }, book] = await Promise.all([
    getVocabularyRepository().listByBook(bookId, page, pageSize),
    findBook(bookId),
  ]);
  // This computer gives all words at once.
  const isWholeList = entries.length === total;
  return {
    entries: isWholeList ? entries.slice((page - 1) * pageSize, page * pageSize) : entries,
    total,
    count: isWholeList ? total + countWordsElsewhere(bookId) : total,
    ...book,
  };
}

async function findBook(bookId: string): Promise<Pick<BookWords, "title" | "language">> {
  const book = await findSummary(bookId);
  // Without a connection, of a book that was never opened here only the shelf tells.
  const card = book ? undefined : readAccountShelf()?.find(({ id }) => id === bookId);
  return { title: book?.bookTitle ?? card?.title ?? "", language: book?.language ?? card?.language ?? "" };
}

async function findSummary(bookId: string) {
  try {
    const { books } = await getVocabularyRepository().summary();
    return books.find((book) => book.bookId === bookId);
  } catch (error) {
    const status = httpStatusOf(error);
    clientLogger.report.error("[vocabularyView] summary non-ok", error, { status });
    return undefined;
  }
}

/**
 * The words by part of speech, in the order of the categories. Words of no category count as "other": whatever isn't
 * listed can't be deleted.
 */
function groupEntriesByPos(entries: VocabularyEntry[]): [pos: string, entries: VocabularyEntry[]][] {
  const byPos = Map.groupBy(entries, ({ posCategory }) => normalizePos(posCategory));
  return POS_CATEGORIES.flatMap((pos) => {
    const ofKind = byPos.get(pos);
    return ofKind ? [[pos, ofKind]] : [];
  });
}

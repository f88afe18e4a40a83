import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { isBookOpen } from "#core/reader/isBookOpen.ts";
import { showReaderToast } from "#core/reader/showReaderToast.ts";
import { tellUnsaved } from "#core/reader/tellUnsaved.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { withChangesSince } from "#core/reader/withChangesSince.ts";
import { backfillRawStarts } from "./backfillRawStarts.ts";
import type { MarkPayload } from "./buildMarkPayload.ts";
import { migrateVocabForms } from "./migrateVocabForms.ts";
import {
  loadBookVocabulary,
  markWordInVocabulary,
  seedDictCacheFromVocabulary,
  unmarkVocabularyEntry,
} from "./vocabularyOps.ts";

/**
 * These functions keep the open book's words in the reader's store. None of them ever fails: a toast tells of what goes
 * wrong.
 */

export async function loadVocabularyIntoStore(bookId: string): Promise<void> {
  const before = useReaderStore.getState().vocabularyEntries;
  const entries = await loadBookVocabulary(bookId);
  if (!entries || !isBookOpen(bookId)) return;
  takeOverEntries(before, entries);
  const { targetLanguage } = useReaderStore.getState();
  void seedDictCacheFromVocabulary(entries, targetLanguage);
  clientLogger.report.info("[useVocabulary] loaded, handing to forms migration", { bookId, count: entries.length });
  const migrated = await migrateVocabForms(entries, targetLanguage);
  if (isBookOpen(bookId) && migrated !== entries) takeOverEntries(entries, migrated);
}

/** Marks a word of the open book. */
export async function markWordIntoStore(payload: MarkPayload): Promise<void> {
  const { book, currentPage, addVocabularyEntry, setVocabularyLoading } = useReaderStore.getState();
  if (!book) return;
  const replace = (refined: VocabularyEntry) => {
    // The reader may have unmarked the word again, or opened another book.
    const isThere = useReaderStore.getState().vocabularyEntries.some(({ id }) => id === refined.id);
    if (isThere) addVocabularyEntry(refined);
  };
  setVocabularyLoading(true);
  const entry = await markWordInVocabulary(book.id, currentPage?.pageNumber ?? 1, payload, replace);
  setVocabularyLoading(false);
  if (!entry) void tellUnsaved(book.id, "toast.vocabMarkFailed");
  else if (isBookOpen(book.id)) addVocabularyEntry(entry);
}

export async function unmarkWordFromStore(entryId: string): Promise<void> {
  if (await unmarkVocabularyEntry(entryId)) useReaderStore.getState().removeVocabularyEntry(entryId);
  else showReaderToast("toast.vocabUnmarkFailed");
}

/** Finds where older entries stand in the book. To be called once the book is laid out. */
export async function backfillStoredEntries(): Promise<void> {
  const { sentenceReader, vocabularyEntries, setVocabularyEntries } = useReaderStore.getState();
  if (!sentenceReader) return;
  const found = await backfillRawStarts(vocabularyEntries, sentenceReader);
  if (found.size === 0) return;
  setVocabularyEntries(
    useReaderStore.getState().vocabularyEntries.map((entry) => {
      const rawStart = found.get(entry.id);
      return rawStart === undefined ? entry : { ...entry, rawStart };
    }),
  );
}

/** Shows what has become of the entries `before`, except where the reader marked or unmarked words meanwhile. */
function takeOverEntries(before: readonly VocabularyEntry[], after: readonly VocabularyEntry[]): void {
  const { vocabularyEntries: now, setVocabularyEntries } = useReaderStore.getState();
  setVocabularyEntries(withChangesSince(before, after, now));
}

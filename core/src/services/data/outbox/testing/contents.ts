import { BookmarksApi } from "../../backend/BookmarksApi.ts";
import { BooksApi } from "../../backend/BooksApi.ts";
import { InkApi } from "../../backend/InkApi.ts";
import { ManualTocApi } from "../../backend/ManualTocApi.ts";
import { NotesApi } from "../../backend/NotesApi.ts";
import { PreferencesApi } from "../../backend/PreferencesApi.ts";
import { ReviewApi } from "../../backend/ReviewApi.ts";
import type { InkMark } from "../../backend/records/ink.ts";
import { VocabularyApi } from "../../backend/VocabularyApi.ts";
import { HybridBookmarksRepository } from "../../bookmarks/HybridBookmarksRepository.ts";
import { HybridBooksRepository } from "../../books/HybridBooksRepository.ts";
import { HybridInkRepository } from "../../ink/HybridInkRepository.ts";
import { HybridNotesRepository } from "../../notes/HybridNotesRepository.ts";
import { HybridPreferencesRepository } from "../../preferences/HybridPreferencesRepository.ts";
import { HybridReviewRepository } from "../../review/HybridReviewRepository.ts";
import { HybridManualTocRepository } from "../../toc/HybridManualTocRepository.ts";
import { HybridVocabularyRepository } from "../../vocabulary/HybridVocabularyRepository.ts";
import type { ListedWord } from "../../vocabulary/mirroredVocabulary.ts";

type Lists = Record<string, (bookId: string) => Promise<unknown>>;

export const atBackend: Lists = {
  bookmarks: BookmarksApi.listByBook,
  notes: NotesApi.listByBook,
  ink: async (bookId) => (await InkApi.listByBook(bookId)).marks.map(withoutBirth),
  chapters: async (bookId) => (await ManualTocApi.listByBook(bookId)).entries,
  vocabulary: (bookId) => VocabularyApi.listByBook(bookId),
  book: (bookId) => BooksApi.loadDetail(bookId),
  preferences: PreferencesApi.getReadingPrefs,
};

export const inMirror: Lists = {
  bookmarks: HybridBookmarksRepository.listByBook,
  notes: HybridNotesRepository.listByBook,
  ink: async (bookId) => (await HybridInkRepository.listByBook(bookId)).marks.map(withoutBirth),
  chapters: HybridManualTocRepository.listByBook,
  vocabulary: (bookId) => HybridVocabularyRepository.listByBook(bookId),
  book: (bookId) => HybridBooksRepository.loadDetail(bookId),
  preferences: HybridPreferencesRepository.getReadingPrefs,
};

const shelf = { page: 1, pageSize: 20, sort: "title" } as const;

/** Lists that tell of all books at once, and the settings of one book. */
export const overviewsAtBackend: Lists = {
  settings: PreferencesApi.getBookSettings,
  shelf: () => BooksApi.loadShelf(shelf),
  allNotes: () => NotesApi.listAll({}),
  noteCounts: NotesApi.summary,
  allWords: async () => (await VocabularyApi.listAll()).entries.map(asListed),
  wordCounts: () => VocabularyApi.summary(),
  due: () => ReviewApi.fetchDue({ showAll: "1" }),
  reviews: ReviewApi.fetchStats,
};

export const overviewsHere: Lists = {
  settings: HybridPreferencesRepository.getBookSettings,
  shelf: async () => ({ ...(await HybridBooksRepository.loadShelf(shelf)), trouble: undefined }),
  allNotes: () => HybridNotesRepository.listAll({}),
  noteCounts: HybridNotesRepository.summary,
  allWords: async () => (await HybridVocabularyRepository.listAll()).entries.map(asListed),
  wordCounts: () => HybridVocabularyRepository.summary(),
  due: () => HybridReviewRepository.fetchDue({ showAll: "1" }),
  reviews: HybridReviewRepository.fetchStats,
};

/**
 * Leaves out when a mark was made: the backend takes the time of its arrival, which this computer learns from the next
 * list.
 */
function withoutBirth({ createdAt: _, ...mark }: InkMark) {
  return mark;
}

/** A word with the fields that lists across books show. */
function asListed({ id, bookId, bookTitle, word, baseForm, language, meaning, createdAt, nextReviewAt }: ListedWord) {
  return { id, bookId, bookTitle, word, baseForm, language, meaning, createdAt, nextReviewAt };
}

/**
 * What one side holds of each book. Times of changes and reviews are left out, since each side has its own, and so are
 * nulls.
 */
export async function contentsOf(
  side: Lists,
  bookIds: string[],
  ownTimes = ["updatedAt", "nextReviewAt", "lastReviewedAt"],
): Promise<Record<string, unknown>[]> {
  const contents = bookIds.map(async (bookId) => {
    const answers = Object.entries(side).map(async ([name, list]) => [name, await list(bookId)]);
    return Object.fromEntries(await Promise.all(answers));
  });
  return JSON.parse(
    JSON.stringify(await Promise.all(contents), (name, value) =>
      ownTimes.includes(name) ? undefined : (value ?? undefined),
    ),
  );
}

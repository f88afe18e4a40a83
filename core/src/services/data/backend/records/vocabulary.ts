import type { LanguageCount } from "./books.ts";

export interface VerbTable {
  tenses: unknown;
  conjugation: unknown;
  perfekt?: unknown;
}

export interface NounInfo {
  gender?: string | null;
  plural?: string | null;
}

export interface ReviewState {
  reviewCount: number;
  easeFactor: number;
  intervalDays: number;
  nextReviewAt: string | null;
}

export interface VocabularyEntry extends ReviewState {
  id: string;
  userId: string;
  /** Null once its book was deleted. */
  bookId: string | null;
  word: string;
  baseForm: string | null;
  language: string;
  page: number | null;
  rawStart: number | null;
  meaning: string;
  pos: string | null;
  posCategory: string | null;
  verbTable: VerbTable | null;
  nounInfo: NounInfo | null;
  /** The sentence in which the word was marked. */
  context: string | null;
  contextTranslation: string | null;
  createdAt: string;
  forms: string[] | null;
  lastReviewedAt: string | null;
}

export interface VocabularyEntryWithBook extends VocabularyEntry {
  /** Null for a deleted book. */
  bookTitle: string | null;
}

export interface VocabularyCreateBody {
  bookId: string;
  word: string;
  baseForm: string | null;
  language: string;
  page: number | null;
  meaning: string;
  pos?: string | null;
  posCategory?: string | null;
  verbTable?: VerbTable | null;
  nounInfo?: NounInfo | null;
  context?: string | null;
  contextTranslation?: string | null;
  rawStart?: number | null;
  forms: string[] | null;
}

export interface VocabularyMigrateBody {
  word: string;
  baseForm: string | null;
  forms: string[] | null;
}

export interface VocabularyBookSummary {
  /** Null, like the title, for a deleted book. */
  bookId: string | null;
  bookTitle: string | null;
  bookAuthor?: string | null;
  language: string;
  /** The colour of the book's cover. */
  color?: string | null;
  coverUrl?: string | null;
  count: number;
  due: number;
}

export interface VocabularySummary {
  books: VocabularyBookSummary[];
  total: number;
  totalEntries: number;
  languageCounts: LanguageCount[];
}

export interface DueList {
  entries: VocabularyEntry[];
  count: number;
}

export interface ReviewStats {
  total: number;
  due: number;
  mastered: number;
}

export type ReviewGrade = "know" | "fuzzy" | "dont_know";

export interface GradeBody {
  entryId: string;
  grade: ReviewGrade;
}

export interface DictionaryEntry {
  word: string;
  pos?: string | null;
  posCategory?: string | null;
  baseForm?: string | null;
  meaning?: string | null;
  verbTable?: VerbTable | null;
  nounInfo?: NounInfo | null;
  forms?: string[] | null;
}

export interface DictionaryUpsertBody {
  word: string;
  language: string;
  targetLang: string;
  pos: string | null;
  posCategory: string | null;
  baseForm: string | null;
  meaning: string;
  nounInfo: NounInfo | null;
}

export interface DictionaryFormsBody {
  word: string;
  language: string;
  targetLang: string;
  forms: string[];
}

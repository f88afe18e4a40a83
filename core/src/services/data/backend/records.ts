/**
 * The records that the backend speaks: JSON with camelCase names, ISO-8601 time stamps and opaque ids.
 * The local mirror and the screens use the same shapes.
 */

export interface LanguageCount {
  language: string;
  count: number;
}

// ── Books ────────────────────────────────────────────────────────────────────────────────────────

/** Where a book lives: in the cloud account, or on this computer only. */
export type BookLibrary = "cloud" | "local";

export interface ShelfCard {
  id: string;
  userId: string;
  title: string;
  author?: string | null;
  language: string;
  createdAt: string;
  coverUrl?: string | null;
  coverColor?: string | null;
  /** 0 to 1. */
  progressRatio: number;
  /** Raw offset of the reading position. */
  rawStart: number | null;
  lastReadAt: string | null;
  /** "processing" and "error" name a book that can't be read yet; anything else is ready. */
  status?: string | null;
  library: BookLibrary;
}

export interface ShelfPage {
  books: ShelfCard[];
  total: number;
  languageCounts: LanguageCount[];
}

export type ShelfSort = "recent" | "progress" | "title";

export interface ShelfQuery {
  page: number;
  pageSize: number;
  sort: ShelfSort;
  /** Searched for in titles. */
  q?: string;
  /** A language id, or "all". */
  lang?: string;
  /** Which shelf: the cloud account's or this computer's. Never sent. */
  store?: BookLibrary;
}

/** A chapter entry of a stored table of contents; `charOffset` is a raw offset. */
export interface TocEntry {
  title: string;
  level: number;
  charOffset?: number;
}

export interface BookMetadataFields {
  isbn: string | null;
  isbn13: string | null;
  isbnSource: string | null;
  publisher: string | null;
  publishedYear: number | null;
  subjects: string[] | null;
}

export interface Book extends BookMetadataFields {
  id: string;
  userId: string;
  title: string;
  author?: string | null;
  language: string;
  /** The raw text. */
  content: string;
  createdAt: string;
  coverUrl?: string | null;
  contentHash?: string | null;
  status?: string | null;
}

export interface BookProgress {
  anchorText: string | null;
  rawStart: number | null;
}

export interface BookDetail {
  book: Book;
  toc: TocEntry[];
  progress: BookProgress | null;
}

export interface ProgressBody {
  action: "saveProgress";
  bookId: string;
  anchorText: string | null;
  /** 0 to 1. */
  progress: number;
  rawStart: number | null;
}

export interface RenameBody {
  action: "rename";
  bookId: string;
  title: string;
}

/** Only the fields that changed. */
export interface MetadataBody {
  action: "metadata";
  bookId: string;
  title?: string;
  author?: string | null;
  language?: string;
  isbn?: string | null;
}

export interface UploadCreateBody {
  action: "create";
  title: string;
  author: string | null;
  language: string;
  text: string;
  contentHash: string;
  toc: TocEntry[];
  isbn: string | null;
  coverColor?: string;
  /** The cover's bytes in base64, with its type and extension; absent without a cover image. */
  cover?: string;
  coverMime?: string;
  coverExt?: string;
}

export interface UploadCreateAnswer {
  book: Pick<Book, "id"> & Partial<Book>;
  /** True for the user's first book. */
  first: boolean;
}

// ── Bookmarks, notes, chapter entries ────────────────────────────────────────────────────────────

export interface Bookmark {
  id: string;
  bookId: string;
  userId: string;
  page: number;
  label?: string | null;
  anchorText?: string | null;
  rawStart: number | null;
  createdAt: string;
}

export interface BookmarkCreateBody {
  page: number;
  label?: string;
  anchorText?: string;
  rawStart?: number;
}

export type NoteColor = "yellow" | "green" | "blue" | "pink";

export interface Note {
  id: string;
  userId: string;
  bookId: string;
  page: number;
  highlightedText: string;
  title: string;
  note: string;
  color: NoteColor;
  /** Raw offsets of the highlighted passage; null for a note that was made without. */
  startOffset: number | null;
  endOffset: number | null;
  createdAt: string;
  updatedAt: string;
}

export type NoteCreateBody = Omit<Note, "id" | "userId" | "createdAt" | "updatedAt">;

export interface NoteUpdateBody {
  note: string;
  color?: NoteColor;
  title?: string;
}

export interface NoteWithBook extends Note {
  bookTitle: string;
  bookLanguage: string;
}

export interface NotesPage {
  notes: NoteWithBook[];
  /** Notes matching the filters. */
  total: number;
  /** All notes of the user. */
  totalAll: number;
  languageCounts: LanguageCount[];
}

export interface NotesBookSummary {
  bookId: string;
  bookTitle: string;
  count: number;
  language?: string;
  /** Time of the newest note. */
  latest?: string;
}

export interface NotesSummary {
  books: NotesBookSummary[];
}

export type ManualTocKind = "manual" | "auto_override";

export interface ManualTocEntry {
  id: string;
  rawStart: number;
  title: string;
  level: number;
  hidden: boolean;
  /** "auto_override" for an entry that overrides a detected chapter. */
  kind: ManualTocKind;
}

/** `hidden` and `kind` are sent only where they aren't the default (false, "manual"). */
export interface ManualTocCreateBody {
  rawStart: number;
  title: string;
  level: number;
  hidden?: boolean;
  kind?: ManualTocKind;
}

export interface ManualTocCreateInput extends ManualTocCreateBody {
  bookId: string;
}

// ── Ink ──────────────────────────────────────────────────────────────────────────────────────────

export type InkTool = "pen" | "highlighter";
export type InkKind = "underline" | "circle" | "link" | "highlight";

/** `pts` are whole hundredths of a unit: the first pair absolute, every later one a difference. */
export interface EncodedStroke {
  pts: number[];
}

export interface StrokeSet {
  v: 1;
  strokes: EncodedStroke[];
}

export interface InkMark {
  /** A UUID made by the client, the same on this computer and on the backend. */
  id: string;
  bookId: string;
  kind: InkKind;
  tool: InkTool;
  /** "#" and six lower-case hexadecimal digits. */
  color: string;
  /** Raw offsets of the marked range; for a link, of the first word. */
  rawStart: number;
  rawEnd: number;
  /** The second word of a link, else null. */
  rawStart2: number | null;
  rawEnd2: number | null;
  /** Display text of the (first) marked range. */
  exact: string;
  stroke: StrokeSet;
  pad: StrokeSet | null;
  createdAt: string;
  updatedAt: string;
}

/** What a save sends. */
export type InkMarkBody = Omit<InkMark, "id" | "createdAt" | "updatedAt">;

// ── Reading preferences ──────────────────────────────────────────────────────────────────────────

export type RecallKind = "circle" | "underline" | "highlight" | "vocab";
export type PageTurnEffect = "none" | "slide" | "fade" | "flip";
/** The effect per window size class: large, medium, small. */
export type PageTurnPreferences = Record<"l" | "m" | "s", PageTurnEffect>;

export interface InkPreferences {
  tool: InkTool;
  pen: string;
  highlighter: string;
  palette: string[];
}

export interface ReadingPreferences {
  fontSize: number;
  /** True while the user has not chosen a size. */
  fontSizeIsDefault: boolean;
  /** Font id by language id. */
  fontPerLanguage: Record<string, string>;
  readerTexture: string | null;
  readerBgColorLight: string | null;
  readerBgColorDark: string | null;
  pageTurn: PageTurnPreferences;
  ink: InkPreferences;
  recallKinds: RecallKind[];
}

/** What one book changes of the reading preferences. */
export type BookOverrides = Partial<Omit<ReadingPreferences, "fontSizeIsDefault" | "pageTurn" | "ink">> & {
  pageTurn?: Partial<PageTurnPreferences>;
};

export interface BookSettings {
  prefs: BookOverrides;
  book: { id: string; title: string; language: string };
}

export interface RecallBookCounts {
  bookId: string;
  circle: number;
  underline: number;
  highlight: number;
  /** The book's chosen recall kinds, null while it follows the global ones. */
  recallKinds: RecallKind[] | null;
}

// ── Vocabulary, review, dictionary ───────────────────────────────────────────────────────────────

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
  /** The sentence it was marked in. */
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
  /** Cover colour. */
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

// ── Public-domain catalog ────────────────────────────────────────────────────────────────────────

export interface CatalogBook {
  id: string;
  title: string;
  authors: { name: string; deathYear?: number | null }[];
  languages: string[];
  /** `txt` where a text can be downloaded, `cover` an image URL. */
  formats: { txt?: string; cover?: string };
  /** "gutenberg" for Project Gutenberg books. */
  source: string;
  sourceId: string;
}

export interface CatalogPage {
  hits: CatalogBook[];
  totalHits: number;
}

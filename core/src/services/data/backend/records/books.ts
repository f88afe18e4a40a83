/**
 * The records that the backend speaks: JSON with camelCase names, ISO-8601 time stamps and opaque ids.
 * The local mirror and the screens use the same shapes.
 */

export interface LanguageCount {
  language: string;
  count: number;
}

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
  /** The text that titles are searched for. */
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

/** A change of a book's details, with only the fields that changed. */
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

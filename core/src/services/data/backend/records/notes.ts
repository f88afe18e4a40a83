import type { LanguageCount } from "./books.ts";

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

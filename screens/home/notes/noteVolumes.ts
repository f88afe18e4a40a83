import { languageDisplayName } from "#core/base/language/languages.ts";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import type { NoteVolumeBook } from "#core/home/allNotes.ts";
import type { MainKey } from "#locales/catalogs.ts";

/** What the notebooks are put together by. */
export type NotesAxis = "lang" | "year";
type Translate = (key: MainKey) => string;

export interface NoteVolumeGroup {
  /** The notebook's language or year; empty for the books whose language isn't known. */
  key: string;
  /** The books with those of their notes that are in this notebook. */
  books: NoteVolumeBook[];
}

const ROMAN = ["I", "II", "III", "IV", "V", "VI", "VII", "VIII"];

/** One notebook for each language, in the order of the books, or one for each year, the earliest first. */
export function groupNotebooks(books: readonly NoteVolumeBook[], axis: NotesAxis): NoteVolumeGroup[] {
  if (axis === "lang") return groupByKey(books.map((book) => [book.language, book]));
  const shares = books.flatMap((book) =>
    [...Map.groupBy(book.notes, yearOfNote)].map(([year, notes]): Share => [year, { ...book, notes }]),
  );
  return groupByKey(shares).sort((one, other) => one.key.localeCompare(other.key));
}

type Share = [key: string, book: NoteVolumeBook];

function groupByKey(shares: readonly Share[]): NoteVolumeGroup[] {
  return [...Map.groupBy(shares, ([key]) => key)].map(([key, ofKey]) => ({
    key,
    books: ofKey.map(([, book]) => book),
  }));
}

/** The notes of a notebook, the newest first. */
export function notesOf({ books }: NoteVolumeGroup): NoteWithBook[] {
  return books
    .flatMap(({ notes }) => notes)
    .sort((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt));
}

export function volumeName(key: string, axis: NotesAxis, t: Translate): string {
  if (!key) return t("notes.unknownChapter");
  return axis === "lang" ? languageDisplayName(key) : key;
}

/** The table on a notebook's cover. */
export function notebookStats({ books }: NoteVolumeGroup, axis: NotesAxis, t: Translate) {
  const languages = new Set(books.map(({ language }) => language).filter(Boolean));
  return [
    { k: t("home.tabs.notes"), v: String(countNotes(books)) },
    { k: t("home.tabs.shelfCompact"), v: String(books.length) },
    axis === "year"
      ? { k: t("notes.volumeLanguages"), v: String(languages.size) }
      : { k: t("notes.volumeYears"), v: yearsOf(books) },
  ];
}

export function notebookTitle({ key, books }: NoteVolumeGroup, axis: NotesAxis, index: number): string {
  const parts = axis === "year" ? [`vol ${ROMAN[index % ROMAN.length]}`, key] : ["notebook", yearsOf(books)];
  return ["corvane", ...parts].join(" · ");
}

export function countNotes(books: readonly NoteVolumeBook[]): number {
  return books.reduce((sum, { notes }) => sum + notes.length, 0);
}

function yearsOf(books: readonly NoteVolumeBook[]): string {
  return [...new Set(books.flatMap(({ notes }) => notes.map(yearOfNote)))].toSorted().join("–");
}

/** On the reader's calendar, not that of Greenwich. */
function yearOfNote({ createdAt }: NoteWithBook): string {
  return String(new Date(createdAt).getFullYear());
}

import { languageDisplayName } from "#core/base/language/languages.ts";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import { type NoteVolumeBook, yearOf } from "#core/home/allNotes.ts";
import type { MainKey } from "#locales/catalogs.ts";

/** What the notebooks are put together by. */
export type NotesAxis = "lang" | "year";
type Translate = (key: MainKey) => string;

export interface NoteVolumeGroup {
  /** The notebook's language or year; empty for the books that tell none. */
  key: string;
  books: NoteVolumeBook[];
  noteCount: number;
}

const ROMAN = ["I", "II", "III", "IV", "V", "VI", "VII", "VIII"];

/** One notebook for each language, in the order of the books, or one for each year, in the reverse order. */
export function groupNotebooks(books: readonly NoteVolumeBook[], axis: NotesAxis): NoteVolumeGroup[] {
  const groups = Map.groupBy(books, ({ language, year }) => (axis === "lang" ? language : year) || "");
  const volumes = [...groups].map(([key, ofVolume]) => ({
    key,
    books: ofVolume,
    noteCount: ofVolume.reduce((sum, { noteCount }) => sum + noteCount, 0),
  }));
  return axis === "year" ? volumes.reverse() : volumes;
}

export function volumeName(key: string, axis: NotesAxis, t: Translate): string {
  if (!key) return t("notes.unknownChapter");
  return axis === "lang" ? languageDisplayName(key) : key;
}

/** The table on a notebook's cover. */
export function notebookStats({ books, noteCount }: NoteVolumeGroup, axis: NotesAxis, t: Translate) {
  const languages = new Set(books.map(({ language }) => language).filter(Boolean));
  return [
    { k: t("home.tabs.notes"), v: String(noteCount) },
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

function yearsOf(books: readonly NoteVolumeBook[]): string {
  return [...new Set(books.map(({ year }) => year).filter(Boolean))].toSorted().join("–");
}

/** The language to ask for, and which of the answered notes are of the volume. */
export function volumeScope(axis: NotesAxis, key: string): { lang: string; has: (note: NoteWithBook) => boolean } {
  if (axis === "lang" && key) return { lang: key, has: () => true };
  return {
    lang: "all",
    has: ({ bookLanguage, createdAt }) => (axis === "lang" ? !bookLanguage : yearOf(createdAt).startsWith(key)),
  };
}

import type { NotesPage, NoteWithBook } from "#core/data/backend/records/notes.ts";
import { getNotesRepository } from "#core/data/repositories.ts";

export interface AllNotesQuery {
  page: number;
  pageSize: number;
  q: string;
  /** A language's code, or "all" for notes in any language. */
  lang: string;
  time: string;
}

export interface NoteVolumeBook {
  bookId: string;
  bookTitle: string;
  /** The book's language, empty when it isn't known. */
  language: string;
  /** The newest first. */
  notes: readonly NoteWithBook[];
}

/** The notes on books of the account. */
export async function loadAllNotes({ page, pageSize, q, lang, time }: AllNotesQuery): Promise<NotesPage> {
  const params = new URLSearchParams({ page: String(page), pageSize: String(pageSize), time });
  if (q) params.set("q", q);
  if (lang !== "all") params.set("lang", lang);
  const { notes = [], total = 0, totalAll = 0, languageCounts = [] } = await getNotesRepository().listAll(params);
  return { notes, total, totalAll, languageCounts };
}

/** How many notes are loaded at once: a reader of some years has more than fit into one answer. */
const NOTES_AT_ONCE = 500;

/** The books that have notes, the one with the newest note first. */
export async function loadNoteVolumeBooks(): Promise<NoteVolumeBook[]> {
  const [{ books = [] }, notes] = await Promise.all([getNotesRepository().summary(), loadEveryNote()]);
  const notesOf = Map.groupBy(notes, ({ bookId }) => bookId);
  return books.flatMap(({ bookId, bookTitle, language = "" }) => {
    const notes = notesOf.get(bookId);
    return notes ? { bookId, bookTitle, language, notes } : [];
  });
}

async function loadEveryNote(): Promise<NoteWithBook[]> {
  const load = (page: number) => loadAllNotes({ page, pageSize: NOTES_AT_ONCE, q: "", lang: "all", time: "all" });
  const { notes, total } = await load(1);
  const others = Array.from({ length: Math.ceil(total / NOTES_AT_ONCE) - 1 }, (_, index) => load(index + 2));
  return [...notes, ...(await Promise.all(others)).flatMap((page) => page.notes)];
}

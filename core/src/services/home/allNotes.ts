import type { NotesPage } from "#core/data/backend/records/notes.ts";
import { getNotesRepository } from "#core/data/repositories.ts";

export interface AllNotesQuery {
  page: number;
  pageSize: number;
  q: string;
  /** "all" for any. */
  lang: string;
  time: string;
}

export interface NoteVolumeBook {
  bookId: string;
  bookTitle: string;
  noteCount: number;
  /** Empty when not known. */
  language: string;
  /** Of its newest note. */
  year?: string;
}

/** The notes on books of the account. */
export async function loadAllNotes({ page, pageSize, q, lang, time }: AllNotesQuery): Promise<NotesPage> {
  const params = new URLSearchParams({ page: String(page), pageSize: String(pageSize), time });
  if (q) params.set("q", q);
  if (lang !== "all") params.set("lang", lang);
  const { notes = [], total = 0, totalAll = 0, languageCounts = [] } = await getNotesRepository().listAll(params);
  return { notes, total, totalAll, languageCounts };
}

export async function loadNoteVolumeBooks(): Promise<NoteVolumeBook[]> {
  const { books = [] } = await getNotesRepository().summary();
  return books.map(({ bookId, bookTitle, count, language = "", latest }) => ({
    bookId,
    bookTitle,
    noteCount: count,
    language,
    year: latest?.slice(0, 4),
  }));
}

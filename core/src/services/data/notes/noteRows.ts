import type { Note, NoteColor } from "../backend/records/notes.ts";
import { insertRows } from "../sqlite/insertRows.ts";
import type { SqlExecutor, TransactionHandle } from "../sqlite/SqliteHost.ts";

export interface NoteRow {
  id: string;
  user_id: string;
  book_id: string;
  page: number;
  highlighted_text: string;
  title: string;
  note: string;
  color: NoteColor;
  start_offset: number | null;
  end_offset: number | null;
  created_at: string;
  updated_at: string;
  deleted: number;
}

export async function readNoteRow(db: SqlExecutor, id: string): Promise<NoteRow | undefined> {
  const [row] = await db.queryAll<NoteRow>("SELECT * FROM hybrid_notes WHERE id = ?", [id]);
  return row;
}

export function noteFromRow(row: NoteRow): Note {
  return {
    id: row.id,
    userId: row.user_id,
    bookId: row.book_id,
    page: row.page,
    highlightedText: row.highlighted_text,
    title: row.title,
    note: row.note,
    color: row.color,
    startOffset: row.start_offset,
    endOffset: row.end_offset,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

function rowFromNote(note: Note): NoteRow {
  return {
    id: note.id,
    user_id: note.userId,
    book_id: note.bookId,
    page: note.page,
    highlighted_text: note.highlightedText,
    title: note.title,
    note: note.note,
    color: note.color,
    start_offset: note.startOffset,
    end_offset: note.endOffset,
    created_at: note.createdAt,
    updated_at: note.updatedAt,
    deleted: 0,
  };
}

export function upsertNotes(tx: TransactionHandle, notes: Note[]): Promise<void> {
  return insertRows(tx, "INSERT OR REPLACE INTO hybrid_notes", notes.map(rowFromNote));
}

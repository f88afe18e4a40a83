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

export function upsertNotes(tx: TransactionHandle, notes: Note[]): Promise<void> {
  return insertRows(
    tx,
    `INSERT OR REPLACE INTO hybrid_notes
       (id, user_id, book_id, page, highlighted_text, title, note, color, start_offset, end_offset, created_at,
        updated_at)`,
    notes.map((note) => [
      note.id,
      note.userId,
      note.bookId,
      note.page,
      note.highlightedText,
      note.title,
      note.note,
      note.color,
      note.startOffset,
      note.endOffset,
      note.createdAt,
      note.updatedAt,
    ]),
  );
}

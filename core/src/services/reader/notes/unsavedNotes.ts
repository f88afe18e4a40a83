import type { Note, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

export interface UnsavedNote extends NoteCreateBody {
  /** That of the note that it changes, and what this one was. */
  id?: string;
  shown?: Note;
  /** Under which it was being saved: it may have arrived. */
  uuid?: string;
}

const unsaved = keptForNextStart<UnsavedNote[]>("corvane-unsaved-notes", []);

export function keepUnsavedNote(note: UnsavedNote): void {
  unsaved.write([...unsaved.read(), note]);
}

/** Gives the notes that couldn't be stored, on one book or on all, once. */
export function takeUnsavedNotes(bookId?: string): UnsavedNote[] {
  const notes = unsaved.read();
  const isAsked = (note: UnsavedNote) => bookId === undefined || note.bookId === bookId;
  if (notes.some(isAsked)) unsaved.write(notes.filter((note) => !isAsked(note)));
  return notes.filter(isAsked);
}

import type { Note, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

export interface UnsavedNote extends NoteCreateBody {
  /** For a changed note: its id, and the note as its writer saw it. */
  id?: string;
  shown?: Note;
  /** The id under which the note was being saved. It may have arrived. */
  uuid?: string;
}

const unsaved = keptForNextStart<UnsavedNote[]>("corvane-unsaved-notes", []);

export function keepUnsavedNote(note: UnsavedNote): void {
  unsaved.write([...unsaved.read(), note]);
}

/** Gives the notes that couldn't be stored, of one book or of all, and forgets them. */
export function takeUnsavedNotes(bookId?: string): UnsavedNote[] {
  const notes = unsaved.read();
  const isAsked = (note: UnsavedNote) => bookId === undefined || note.bookId === bookId;
  if (notes.some(isAsked)) unsaved.write(notes.filter((note) => !isAsked(note)));
  return notes.filter(isAsked);
}

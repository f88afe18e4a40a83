import type { NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

const unsaved = keptForNextStart<NoteCreateBody[]>("corvane-unsaved-notes", []);

export function keepUnsavedNote(note: NoteCreateBody): void {
  unsaved.write([...unsaved.read(), note]);
}

/** Gives the notes on a book that couldn't be stored, once. */
export function takeUnsavedNotes(bookId: string): NoteCreateBody[] {
  const notes = unsaved.read();
  const isAsked = (note: NoteCreateBody) => note.bookId === bookId;
  if (notes.some(isAsked)) unsaved.write(notes.filter((note) => !isAsked(note)));
  return notes.filter(isAsked);
}

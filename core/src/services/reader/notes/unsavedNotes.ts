import type { Note, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

export interface UnsavedNote extends NoteCreateBody {
  /** For a changed note: its id, and the note as its writer saw it. */
  id?: string;
  shown?: Note;
  /** The id under which the note was being saved. It may have arrived. */
  uuid?: string;
  /** The start of the program in which the note is still being written. */
  writtenIn?: number;
}

const unsaved = keptForNextStart<UnsavedNote[]>("corvane-unsaved-notes", []);
const THIS_START = performance.timeOrigin;

export function keepUnsavedNote(note: UnsavedNote): void {
  unsaved.write([...withoutDraft(note), note]);
}

/** Keeps a note as far as it is written, in case that the program never gets to close. */
export function keepDraft(note: UnsavedNote): void {
  keepUnsavedNote({ ...note, writtenIn: THIS_START });
}

/** To be called when the note was saved or given up. */
export function forgetDraft(note: UnsavedNote): void {
  const others = withoutDraft(note);
  if (others.length < unsaved.read().length) unsaved.write(others);
}

function withoutDraft({ id, startOffset }: UnsavedNote): UnsavedNote[] {
  return unsaved
    .read()
    .filter((note) => note.writtenIn !== THIS_START || note.id !== id || note.startOffset !== startOffset);
}

/** Gives the notes that couldn't be stored, of one book or of all, and forgets them. */
export function takeUnsavedNotes(bookId?: string): UnsavedNote[] {
  const notes = unsaved.read();
  const isAsked = (note: UnsavedNote) =>
    note.writtenIn !== THIS_START && (bookId === undefined || note.bookId === bookId);
  if (notes.some(isAsked)) unsaved.write(notes.filter((note) => !isAsked(note)));
  return notes.filter(isAsked);
}

import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note, NoteColor, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { editedFields } from "#core/data/outbox/mergeEdits.ts";
import { newUuid } from "#core/data/sqlite/ids.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { isBookOpen } from "../isBookOpen.ts";
import { showReaderToast } from "../showReaderToast.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { withChangesSince } from "../withChangesSince.ts";
import { createNoteInDB, deleteNoteInDB, loadNotes, updateNoteInDB } from "./noteOps.ts";
import { keepUnsavedNote, takeUnsavedNotes, type UnsavedNote } from "./unsavedNotes.ts";

/** What a note is written on: a passage of the page, or a note there is. */
export interface NoteInput {
  text: string;
  /** Where it was asked for, in the window. */
  position: { x: number; y: number };
  rawRange?: { rawStart: number; rawEnd: number };
  existingNote?: Note;
}

/** What the reader writes and chooses. */
export interface NoteValues {
  note: string;
  color: NoteColor;
  title: string;
}

type Toast = Parameters<typeof showReaderToast>[0];

let saving: Promise<boolean> | undefined;

/** Keeps the open book's notes in the reader's store. None of these ever fails: a toast tells of what goes wrong. */

export async function loadNotesIntoStore(bookId: string): Promise<void> {
  const { readingNotes: before, setNotesLoading } = useReaderStore.getState();
  setNotesLoading(true);
  const unsaved = takeUnsavedNotes(bookId);
  for (const note of unsaved) if (!note.id) void storeUnsavedNote(note);
  const notes = await loadNotes(bookId);
  // Only the list brings those that were changed.
  for (const note of unsaved) if (note.id) void (notes ? storeUnsavedNote(note) : keepUnsavedNote(note));
  if (!isBookOpen(bookId)) return;
  setNotesLoading(false);
  const { readingNotes: now, setReadingNotes } = useReaderStore.getState();
  if (notes) setReadingNotes(withChangesSince(before, notes, now));
}

/** Tells whether the note is saved. One at a time: a second press of the button is not a second note. */
export async function saveNote(input: NoteInput, values: NoteValues): Promise<boolean> {
  const { book, noteSaving, setNoteSaving } = useReaderStore.getState();
  if (noteSaving) return false;
  setNoteSaving(true);
  try {
    saving = input.existingNote ? editNote(input.existingNote, values) : createNote(input, values);
    return await saving;
  } finally {
    // Another book has notes of its own to save.
    if (useReaderStore.getState().book?.id === book?.id) setNoteSaving(false);
  }
}

/**
 * Keeps a note until its book is opened again, for the window closes or the session has ended. One that is being saved, too:
 * should it arrive, the second try is known as the same.
 */
export function keepNoteWhenClosing(input: Omit<NoteInput, "position">, values: NoteValues): void {
  const note = unsavedNote(input, values);
  if (!note) return;
  const onItsWay = beingCreated;
  keepUnsavedNote(onItsWay && editedFields(onItsWay, note).length === 0 ? onItsWay : note);
}

/** Saves what stands in an editor that closes, and was not given up. What can't be stored is kept. */
export async function keepNote(input: NoteInput, values: NoteValues): Promise<void> {
  // What is being saved would be there twice.
  if (useReaderStore.getState().noteSaving) return;
  const note = unsavedNote(input, values);
  if (note) await storeUnsavedNote(note);
}

function unsavedNote(input: Omit<NoteInput, "position">, values: NoteValues): UnsavedNote | null {
  const { existingNote } = input;
  return existingNote ? { ...existingNote, ...values, shown: existingNote } : newNote(input, values);
}

/** The new note that is on its way. */
let beingCreated: UnsavedNote | undefined;

async function createNote(input: NoteInput, values: NoteValues): Promise<boolean> {
  const note = newNote(input, values);
  if (!note) return false;
  const uuid = newUuid();
  beingCreated = { ...note, uuid };
  try {
    return await storeNote(note, uuid, "toast.noteSaveFailed");
  } finally {
    beingCreated = undefined;
  }
}

function newNote({ text, rawRange }: Omit<NoteInput, "position">, values: NoteValues): NoteCreateBody | null {
  const { book, currentPage, pageIndex } = useReaderStore.getState();
  if (!book || !rawRange) return null;
  const { rawStart, rawEnd } = rawRange;
  // The reader may have turned the page while writing.
  const page = pageIndex ? pageByRawOffset(pageIndex, rawStart) : (currentPage?.pageNumber ?? 1);
  return { bookId: book.id, page, highlightedText: text, startOffset: rawStart, endOffset: rawEnd, ...values };
}

function storeNote(draft: NoteCreateBody, uuid: string | undefined, toast: Toast): Promise<boolean> {
  const { bookId } = draft;
  return attempt("createNote", { bookId }, toast, async () => {
    const note = await createNoteInDB(draft, uuid);
    if (note && isBookOpen(bookId)) useReaderStore.getState().addReadingNote(note);
    return note !== null;
  });
}

/** The notes on their way whose text nobody has on the screen any more. */
const arriving = new Set<UnsavedNote>();

globalThis.window?.addEventListener("pagehide", () => arriving.forEach(keepUnsavedNote));

/** Until it is stored it is kept. */
async function storeUnsavedNote(left: UnsavedNote): Promise<void> {
  const unsaved = { uuid: newUuid(), ...left };
  const { id, shown, uuid, bookId, page, highlightedText, startOffset, endOffset, title, note, color } = unsaved;
  const anew = { bookId, page, highlightedText, startOffset, endOffset, title, note, color };
  arriving.add(unsaved);
  const changed = id && (await updateNoteInDB(id, { note, title, color }, shown));
  if (changed) showChanged(id, changed);
  // One that was changed and is gone by now is made anew.
  else if (!(await storeNote(anew, uuid, "settings.book.saveError"))) keepUnsavedNote(unsaved);
  arriving.delete(unsaved);
}

onPersonLeaves({
  async save() {
    await saving;
    await Promise.all(takeUnsavedNotes().map(storeUnsavedNote));
  },
});

/** `shown` is what its writer began with. */
export function editNote(shown: Note, values: NoteValues): Promise<boolean> {
  const { id: noteId } = shown;
  return attempt("editNote", { noteId }, "toast.noteSaveFailed", async () => {
    const note = await updateNoteInDB(noteId, values, shown);
    if (note) showChanged(noteId, note);
    return note !== null;
  });
}

/** A note made offline gets another id once it was sent; the reader's store goes on with the one it knows. */
function showChanged(knownId: string, note: Note): void {
  const { readingNotes, updateReadingNote, addReadingNote } = useReaderStore.getState();
  if (readingNotes.some(({ id }) => id === knownId)) updateReadingNote(knownId, { ...note, id: knownId });
  else if (isBookOpen(note.bookId)) addReadingNote(note);
}

export async function deleteNote(noteId: string): Promise<void> {
  await attempt("deleteNote", { noteId }, "toast.noteDeleteFailed", async () => {
    const isDeleted = await deleteNoteInDB(noteId);
    if (isDeleted) useReaderStore.getState().removeReadingNote(noteId);
    return isDeleted;
  });
}

/** Shows the toast for what fails. Only a fault of our own throws; what can't be stored was logged already. */
async function attempt(
  what: string,
  about: Record<string, string>,
  toast: Toast,
  work: () => Promise<boolean>,
): Promise<boolean> {
  const isDone = await work().catch((error) => {
    clientLogger.report.error(`[useNotes] ${what} failed`, error, about);
    return false;
  });
  if (!isDone) showReaderToast(toast);
  return isDone;
}

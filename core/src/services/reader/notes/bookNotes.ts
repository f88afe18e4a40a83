import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note, NoteColor, NoteCreateBody } from "#core/data/backend/records/notes.ts";
import { editedFields } from "#core/data/outbox/mergeEdits.ts";
import { newUuid } from "#core/data/sqlite/ids.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { isBookOpen } from "../isBookOpen.ts";
import { showReaderToast } from "../showReaderToast.ts";
import { tellUnsaved } from "../tellUnsaved.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { withChangesSince } from "../withChangesSince.ts";
import { createNoteInDB, deleteNoteInDB, loadNotes, updateNoteInDB } from "./noteOps.ts";
import { forgetDraft, keepDraft, keepUnsavedNote, takeUnsavedNotes, type UnsavedNote } from "./unsavedNotes.ts";

/** What a note is written on: a passage of the page, or an existing note. */
export interface NoteInput {
  text: string;
  /** The point of the window at which the note was asked for. */
  position: { x: number; y: number };
  rawRange?: { rawStart: number; rawEnd: number };
  existingNote?: Note;
}

export type NotePlace = Omit<NoteInput, "position">;

/** What the reader enters in a note. */
export interface NoteValues {
  note: string;
  color: NoteColor;
  title: string;
}

type Toast = Parameters<typeof showReaderToast>[0];

let saving: Promise<boolean> | undefined;

/**
 * These functions keep the open book's notes in the reader's store. None of them ever fails: a toast tells of what goes
 * wrong.
 */

export async function loadNotesIntoStore(bookId: string): Promise<void> {
  const { readingNotes: before, setNotesLoading } = useReaderStore.getState();
  setNotesLoading(true);
  const unsaved = takeUnsavedNotes(bookId);
  for (const note of unsaved) if (!note.id) void storeUnsavedNote(note);
  const notes = await loadNotes(bookId);
  // Unsaved changes need the list, which brings the notes that they change.
  for (const note of unsaved) if (note.id) void (notes ? storeUnsavedNote(note) : keepUnsavedNote(note));
  if (!isBookOpen(bookId)) return;
  setNotesLoading(false);
  const { readingNotes: now, setReadingNotes } = useReaderStore.getState();
  if (notes) setReadingNotes(withChangesSince(before, notes, now));
}

/** Saves a note and tells whether that worked. While one is being saved, a second press of the button does nothing. */
export async function saveNote(input: NoteInput, values: NoteValues): Promise<boolean> {
  const { book, noteSaving, setNoteSaving } = useReaderStore.getState();
  if (noteSaving) return false;
  setNoteSaving(true);
  try {
    saving = input.existingNote ? editNote(input.existingNote, values) : createNote(input, values);
    return await saving;
  } finally {
    // If another book is open by now, its notes have a state of their own.
    if (useReaderStore.getState().book?.id === book?.id) setNoteSaving(false);
  }
}

/**
 * Keeps a note until its book is opened again, because the window closes or the session has ended. A new note that is
 * being saved is kept with its id, so that it isn't there twice if it arrives.
 */
export function keepNoteWhenClosing(input: NotePlace, values: NoteValues): void {
  const note = noteToKeep(input, values);
  if (note) keepUnsavedNote(note);
}

/** Keeps a note that is still being written. Gives a function that forgets it. */
export function keepNoteDraft(input: NotePlace, values: NoteValues): () => void {
  const note = noteToKeep(input, values);
  if (note) keepDraft(note);
  return () => note && forgetDraft(note);
}

function noteToKeep(input: NotePlace, values: NoteValues): UnsavedNote | null {
  const note = unsavedNote(input, values);
  const isOnItsWay = note && beingCreated && editedFields(beingCreated, note).length === 0;
  return isOnItsWay ? beingCreated! : note;
}

/** Saves what an editor held when it was closed without giving it up. If that fails, it is kept for later. */
export async function keepNote(input: NoteInput, values: NoteValues): Promise<void> {
  // A note that is being saved already would be there twice.
  if (useReaderStore.getState().noteSaving) return;
  const note = unsavedNote(input, values);
  if (note) await storeUnsavedNote(note);
}

function unsavedNote(input: NotePlace, values: NoteValues): UnsavedNote | null {
  const { existingNote } = input;
  return existingNote ? { ...existingNote, ...values, shown: existingNote } : newNote(input, values);
}

/** The new note that is being saved. */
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

function newNote({ text, rawRange }: NotePlace, values: NoteValues): NoteCreateBody | null {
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

/** Notes that are being saved and whose text isn't on the screen any more. */
const arriving = new Set<UnsavedNote>();

globalThis.window?.addEventListener("pagehide", () => arriving.forEach(keepUnsavedNote));

/** Stores a note that was left unsaved. If that fails, it is kept for the next time. */
async function storeUnsavedNote(left: UnsavedNote): Promise<void> {
  const unsaved = { uuid: newUuid(), ...left };
  const { id, shown, uuid, bookId, page, highlightedText, startOffset, endOffset, title, note, color } = unsaved;
  const anew = { bookId, page, highlightedText, startOffset, endOffset, title, note, color };
  arriving.add(unsaved);
  const changed = id && (await updateNoteInDB(id, { note, title, color }, shown));
  if (changed) showChanged(id, changed);
  // If the note that was changed is gone by now, it is created anew.
  else if (!(await storeNote(anew, uuid, "settings.book.saveError"))) keepUnsavedNote(unsaved);
  arriving.delete(unsaved);
}

onPersonLeaves({
  async save() {
    await saving;
    await Promise.all(takeUnsavedNotes().map(storeUnsavedNote));
  },
});

/** Changes a note. `shown` is the note as its writer saw it. */
export function editNote(shown: Note, values: NoteValues): Promise<boolean> {
  const { id: noteId } = shown;
  return attempt("editNote", { noteId }, "toast.noteSaveFailed", async () => {
    const note = await updateNoteInDB(noteId, values, shown);
    if (note) showChanged(noteId, note);
    return note !== null;
  });
}

/**
 * Shows a changed note under the id that the reader's store knows: a note made offline gets another one when it is
 * sent.
 */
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

/**
 * Runs `work` and shows the toast if it fails. It throws only for faults of our own; a note that can't be stored has
 * been logged already.
 */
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
  if (!isDone && about.bookId) void tellUnsaved(about.bookId, toast);
  else if (!isDone) showReaderToast(toast);
  return isDone;
}

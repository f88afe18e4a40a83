import { onOneLine } from "#core/base/language/onOneLine.ts";
import { NotesApi } from "../backend/NotesApi.ts";
import { onlyOnce } from "../backend/onlyOnce.ts";
import type { Note, NoteColor, NoteCreateBody, NoteUpdateBody } from "../backend/records/notes.ts";
import { tellAccountNews } from "../mirror/accountNews.ts";
import { watchSession } from "../mirror/owner.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";
import { editedFields, mergeEdits } from "../outbox/mergeEdits.ts";
import { onLatest } from "../outbox/onLatest.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";
import { settleCreatedRow } from "../outbox/temporaryRows.ts";
import { loadSqliteHost } from "../sqlite/loadSqliteHost.ts";
import { noteFromRow, readNoteRow, upsertNotes } from "./noteRows.ts";

interface NoteWrite {
  noteId: string;
  /** The note as its writer saw it. Another computer may have changed it since. */
  seen?: Note;
}

interface NoteUpdate extends NoteWrite {
  body: NoteUpdateBody;
  /** The colour that the account had when the change was sent first. */
  colorBefore?: NoteColor;
}

const create = createWrite(
  "notes",
  "hybrid_notes",
  ({ body }: { body: NoteCreateBody }, options) => NotesApi.create(body, options),
  learnFromNote,
);

const update: QueuedWrite<NoteUpdate> = {
  domain: "notes",
  op: "update",
  table: "hybrid_notes",
  rowId: ({ noteId }) => noteId,
  async send(write, keep) {
    const { noteId, body, seen } = write;
    if (seen) await onLatest(() => mergeInto({ ...write, seen }, keep));
    else await NotesApi.update(noteId, body);
  },
};

const ofNote = deleteWrite(
  "notes",
  "hybrid_notes",
  ({ noteId }: NoteWrite) => noteId,
  ({ noteId, seen }) => NotesApi.deleteById(noteId, seen),
);

const remove: typeof ofNote = {
  ...ofNote,
  send: (write, keep) => onLatest(() => deleteAsSeen(write, keep)),
};

export const noteWrites = { create, update, delete: remove };

function learnFromNote({ note: { id, userId, createdAt } }: { note: Note }) {
  return { id, user_id: userId, created_at: createdAt };
}

async function findNote(bookId: string, noteId: string): Promise<Note | undefined> {
  return (await NotesApi.listByBook(bookId, { fresh: true })).notes.find(({ id }) => id === noteId);
}

async function mergeInto(
  { noteId, body, seen, colorBefore }: NoteUpdate & { seen: Note },
  keep: (fields: Partial<NoteUpdate>) => Promise<void>,
): Promise<void> {
  const checkSession = watchSession();
  const theirs = await findNote(seen.bookId, noteId);
  checkSession();
  if (!theirs) return makeAnew(noteId, { ...seen, ...body });
  if (!colorBefore) await keep({ colorBefore: theirs.color });
  const hasArrived = (text: "note" | "title") => holds(theirs[text], body[text]) && !holds(seen[text], body[text]);
  // Whether the field was sent before and somebody has written on or chosen again since. Such a field stays as it is.
  const isSettled: Record<keyof NoteUpdateBody, boolean> = {
    note: hasArrived("note"),
    title: hasArrived("title"),
    color: theirs.color !== (colorBefore ?? theirs.color),
  };
  const edited = editedFields(editablePart(seen), body).filter((field) => !isSettled[field]);
  const isLost = (field: "note" | "title") => edited.includes(field) && !holds(body[field], theirs[field]);
  if (unseenTexts(theirs, seen).some(isLost)) await keepBeside(theirs);
  checkSession();
  const merged = mergeEdits<Note>(theirs, { ...theirs, ...body }, edited);
  await NotesApi.update(noteId, editablePart(merged), theirs);
  if (editedFields(editablePart(seen), editablePart(theirs)).length > 0) await learnMerged(merged, body, edited);
}

async function deleteAsSeen(write: NoteWrite, keep: Parameters<typeof ofNote.send>[1]): Promise<void> {
  const { noteId, seen } = write;
  const checkSession = watchSession();
  const theirs = seen && (await findNote(seen.bookId, noteId));
  checkSession();
  if (!theirs || unseenTexts(theirs, seen).length === 0) return ofNote.send({ noteId, seen: theirs }, keep);
  // The note stays: whoever deleted it hasn't seen what was written since.
  const host = await loadSqliteHost();
  await host.transaction(async (tx) => {
    if ((await readNoteRow(tx, noteId))?.deleted) await upsertNotes(tx, [theirs]);
  });
  tellAccountNews(theirs.bookId);
}

/** What a reader can change of a note. */
export function editablePart({ note, title, color }: Note): Required<NoteUpdateBody> {
  return { note, title, color };
}

/** The texts that somebody has written on another computer since. A backend may trim what it stores. */
function unseenTexts(theirs: Note, seen: Note): ("note" | "title")[] {
  return (["note", "title"] as const).filter(
    (field) => theirs[field] && onOneLine(theirs[field]) !== onOneLine(seen[field]),
  );
}

function holds(text = "", part = ""): boolean {
  return onOneLine(text).includes(onOneLine(part));
}

/** Keeps another computer's version of a note as a note of its own. With this request id, a repeat does no harm. */
async function keepBeside(note: Note): Promise<void> {
  await createOnce(note, `${note.id} ${note.updatedAt}`);
}

/** Creates a note again that was deleted elsewhere while somebody has written on in it here. */
async function makeAnew(noteId: string, note: Note): Promise<void> {
  await settleCreatedRow("hybrid_notes", noteId, learnFromNote(await createOnce(note, `${noteId} anew`)));
}

function createOnce(note: Note, requestId: string): Promise<{ note: Note }> {
  const { id: _, userId: _userId, createdAt: _createdAt, updatedAt: _updatedAt, ...body } = note;
  return NotesApi.create(body, onlyOnce(requestId));
}

/** Takes the merged note over into the mirror, unless it was changed again here: then the next write follows. */
async function learnMerged(merged: Note, body: NoteUpdateBody, edited: string[]): Promise<void> {
  const host = await loadSqliteHost();
  await host.transaction(async (tx) => {
    const row = await readNoteRow(tx, merged.id);
    const isChangedAgain =
      !row || editedFields(editablePart(noteFromRow(row)), body).some((field) => edited.includes(field));
    if (!isChangedAgain) await upsertNotes(tx, [merged]);
  });
  tellAccountNews(merged.bookId);
}

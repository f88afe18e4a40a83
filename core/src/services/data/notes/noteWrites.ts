import { NotesApi } from "../backend/NotesApi.ts";
import type { NoteCreateBody, NoteUpdateBody } from "../backend/records/notes.ts";
import { createWrite } from "../outbox/createWrite.ts";
import { deleteWrite } from "../outbox/deleteWrite.ts";
import type { QueuedWrite } from "../outbox/QueuedWrite.ts";

interface NoteUpdate {
  noteId: string;
  body: NoteUpdateBody;
}

const update: QueuedWrite<NoteUpdate> = {
  domain: "notes",
  op: "update",
  table: "hybrid_notes",
  rowId: ({ noteId }) => noteId,
  async send({ noteId, body }) {
    await NotesApi.update(noteId, body);
  },
};

export const noteWrites = {
  create: createWrite(
    "notes",
    "hybrid_notes",
    ({ body }: { body: NoteCreateBody }, options) => NotesApi.create(body, options),
    ({ note: { id, userId, createdAt } }) => ({ id, user_id: userId, created_at: createdAt }),
  ),

  update,

  delete: deleteWrite(
    "notes",
    "hybrid_notes",
    ({ noteId }: { noteId: string }) => noteId,
    ({ noteId }) => NotesApi.deleteById(noteId),
  ),
};

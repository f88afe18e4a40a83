import { platform } from "#core/base/registry/platform.ts";
import type { NoteCreateBody } from "#core/data/backend/records.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

const STORAGE_KEY = "corvane-unsaved-notes";

/** For a window that closes, which has no time left for the database. */
export function keepUnsavedNote(note: NoteCreateBody): void {
  platform.storage.set(STORAGE_KEY, JSON.stringify([...readAll(), note]));
}

/** Gives the notes that earlier windows left, once. */
export function takeUnsavedNotes(): NoteCreateBody[] {
  const notes = readAll();
  if (notes.length > 0) platform.storage.remove(STORAGE_KEY);
  return notes;
}

function readAll(): NoteCreateBody[] {
  return JSON.parse(platform.storage.get(STORAGE_KEY) ?? "[]");
}

onPersonLeaves({ erase: async () => platform.storage.remove(STORAGE_KEY) });

import { useState } from "react";
import type { Note } from "#core/data/backend/records/notes.ts";
import type { NoteValues } from "#core/reader/notes/bookNotes.ts";
import { DEFAULT_NOTE_COLOR } from "#core/reader/notes/noteColors.ts";

export interface NoteDraft {
  values: NoteValues;
  change: (values: Partial<NoteValues>) => void;
  /** Begins with another note, or a new one. */
  begin: (note: Note | undefined) => void;
  canSave: boolean;
}

/** What is being written. Whoever shows the editor keeps it, so that it outlives the editor's place on screen. */
export function useNoteDraft(note?: Note): NoteDraft {
  const [values, setValues] = useState(() => valuesOf(note));
  return {
    values,
    change: (changed) => setValues((before) => ({ ...before, ...changed })),
    begin: (other) => setValues(valuesOf(other)),
    canSave: (values.title + values.note).trim() !== "",
  };
}

export function valuesOf(note: Note | undefined): NoteValues {
  return { note: note?.note ?? "", title: note?.title ?? "", color: note?.color ?? DEFAULT_NOTE_COLOR };
}

import { useState } from "react";
import type { Note } from "#core/data/backend/records/notes.ts";
import type { NoteValues } from "#core/reader/notes/bookNotes.ts";
import { DEFAULT_NOTE_COLOR } from "#core/reader/notes/noteColors.ts";

export interface NoteDraft {
  values: NoteValues;
  change: (values: Partial<NoteValues>) => void;
  /** Begins to edit another note, or a new one. */
  begin: (note: Note | undefined) => void;
  canSave: boolean;
  /** Whether there is something that closing the editor must not lose. */
  isUnsaved: boolean;
}

/** What is being written. Whoever shows the editor keeps it, so that it outlives the editor's place on screen. */
export function useNoteDraft(note?: Note): NoteDraft {
  const [{ stored, values }, setDraft] = useState(() => draftOf(note));
  const canSave = (values.title + values.note).trim() !== "";
  const isChanged = Object.entries(valuesOf(stored)).some(
    ([name, value]) => values[name as keyof NoteValues] !== value,
  );
  return {
    values,
    change: (changed) => setDraft((before) => ({ ...before, values: { ...before.values, ...changed } })),
    begin: (other) => setDraft(draftOf(other)),
    canSave,
    isUnsaved: canSave && isChanged,
  };
}

const draftOf = (note: Note | undefined) => ({ stored: note, values: valuesOf(note) });

function valuesOf(note: Note | undefined): NoteValues {
  return { note: note?.note ?? "", title: note?.title ?? "", color: note?.color ?? DEFAULT_NOTE_COLOR };
}

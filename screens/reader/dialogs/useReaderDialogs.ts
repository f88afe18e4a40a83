import { create } from "zustand";
import type { Note } from "#core/data/backend/records.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

/** What a note is written on: a passage of the page, or a note there is. */
export interface NoteInput {
  text: string;
  /** Where the editor opens, in the window. */
  position: { x: number; y: number };
  rawRange?: { rawStart: number; rawEnd: number };
  existingNote?: Note;
}

/** The dialogs by name, each with what it is opened on. */
export interface ReaderDialogInputs {
  bookmark: true;
  toc: true;
  aiSettings: true;
  note: NoteInput;
}

export type ReaderDialog = keyof ReaderDialogInputs;

interface ReaderDialogsState {
  /** Those that are open. Another one opens over a note that is being written, not in its place. */
  inputs: Partial<ReaderDialogInputs>;
  open<Name extends ReaderDialog>(name: Name, input: ReaderDialogInputs[Name]): void;
  close(name: ReaderDialog): void;
  /** When the book is left. */
  closeAll(): void;
}

export const useReaderDialogs = create<ReaderDialogsState>((set) => ({
  inputs: {},
  open: (name, input) => set(({ inputs }) => ({ inputs: { ...inputs, [name]: input } })),
  close: (name) => set(({ inputs: { [name]: _closed, ...inputs } }) => ({ inputs })),
  closeAll: () => set({ inputs: {} }),
}));

onPersonLeaves({ forget: () => useReaderDialogs.getState().closeAll() });

import { create } from "zustand";
import type { NoteInput } from "#core/reader/notes/bookNotes.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

/** The dialogs by name, each with what it is opened on. */
export interface ReaderDialogInputs {
  bookmark: true;
  toc: true;
  aiSettings: true;
  note: NoteInput;
}

export type ReaderDialog = keyof ReaderDialogInputs;

export interface ReaderDialogProps<Name extends ReaderDialog> {
  input: ReaderDialogInputs[Name];
  close: () => void;
}

interface ReaderDialogsState {
  /** The open dialogs. One that is opened while a note is being written lies over the note and doesn't replace it. */
  inputs: Partial<ReaderDialogInputs>;
  open<Name extends ReaderDialog>(name: Name, input: ReaderDialogInputs[Name]): void;
  close(name: ReaderDialog): void;
  /** Closes all dialogs when the book is left. */
  closeAll(): void;
}

export const useReaderDialogs = create<ReaderDialogsState>((set) => ({
  inputs: {},
  open: (name, input) => set(({ inputs }) => ({ inputs: { ...inputs, [name]: input } })),
  close: (name) => set(({ inputs: { [name]: _closed, ...inputs } }) => ({ inputs })),
  closeAll: () => set({ inputs: {} }),
}));

onPersonLeaves({ forget: () => useReaderDialogs.getState().closeAll() });

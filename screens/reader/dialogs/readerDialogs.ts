import { type LazyComponent, lazyComponent } from "#screens/lazyComponent.ts";
import type { ReaderDialog, ReaderDialogInputs } from "./useReaderDialogs.ts";

export interface ReaderDialogProps<Name extends ReaderDialog> {
  input: ReaderDialogInputs[Name];
  close: () => void;
}

export const READER_DIALOGS: { readonly [Name in ReaderDialog]?: LazyComponent<ReaderDialogProps<Name>> } = {
  bookmark: lazyComponent("BookmarkDialog", () => import("../bookmarks/BookmarkDialog.tsx")),
  aiSettings: lazyComponent("AiSettingsModal", () => import("../../settings/ai/AiSettingsModal.tsx")),
  note: lazyComponent("NoteDialog", () => import("../notes/NoteDialog.tsx")),
};

import { showReaderToast } from "../showReaderToast.ts";
import type { SaveResult } from "./useInkStore.ts";

/** For a change of ink: the store takes it back by itself when it can't be saved, and the reader should know why. */
export async function tellIfUnsaved(saving: Promise<SaveResult | boolean>): Promise<void> {
  const result = await saving;
  if (result === true || result === "ok") return;
  showReaderToast(result === "tooLarge" ? "toast.inkTooLarge" : "toast.inkSaveFailed");
}

import { showReaderToast } from "../showReaderToast.ts";
import type { SaveResult } from "./useInkStore.ts";

/** Tells the reader when a change of ink couldn't be saved, since the store has then taken it back. */
export async function tellIfUnsaved(saving: Promise<SaveResult | boolean>): Promise<void> {
  const result = await saving;
  if (result === true || result === "ok") return;
  showReaderToast(result === "tooLarge" ? "toast.inkTooLarge" : "toast.inkSaveFailed");
}

import { create } from "zustand";
import { clientLogger } from "../logging/clientLogger.ts";

interface ReadingPrefsState {
  status: "idle" | "loading" | "ready" | "error";
}

const initial: ReadingPrefsState = { status: "idle" };

export const useReadingPrefsStore = create<ReadingPrefsState>(() => initial);

/** Resolves once the last change is saved; never fails. */
export async function flushReadingPrefs(): Promise<void> {
  // Changes are saved as they are made: none waits.
}

/** Back to the defaults, so that the next person's preferences are loaded afresh. */
export function resetReadingPrefs(): void {
  useReadingPrefsStore.setState(initial);
  clientLogger.info("[readingPrefs] reset on sign-out");
}

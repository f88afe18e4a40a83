export const SAVE_DEBOUNCE_MS = 600;

/** A save handles its own failure. */
type Save = () => Promise<void>;

/** Saves some time after the last change, and one save after the other. */
export function createSaver() {
  let waiting: { save: Save; timer: ReturnType<typeof setTimeout> } | undefined;
  let lastSave = Promise.resolve();

  /** Forgets the save that waits. */
  const cancel = () => {
    clearTimeout(waiting?.timer);
    waiting = undefined;
  };

  /** Resolves once everything scheduled so far is saved. */
  const flush = (): Promise<void> => {
    if (waiting) {
      lastSave = lastSave.then(waiting.save);
      cancel();
    }
    return lastSave;
  };

  /** Takes the place of the save that waits. */
  const schedule = (save: Save, delayMs = SAVE_DEBOUNCE_MS) => {
    cancel();
    waiting = { save, timer: setTimeout(flush, delayMs) };
  };

  return { schedule, flush, cancel };
}

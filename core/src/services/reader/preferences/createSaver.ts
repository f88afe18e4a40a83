export const SAVE_DEBOUNCE_MS = 600;
/** How long it takes until a failed save is tried again. */
const SAVE_RETRY_MS = 30_000;

/** A save, which has to handle its own failure. */
type Save = () => Promise<void>;

/** Runs a save some time after the last change, and never two at once. */
export function createSaver() {
  let waiting: { save: Save; timer: ReturnType<typeof setTimeout> } | undefined;
  let lastSave = Promise.resolve();

  /** Drops the save that waits. */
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

  /** Plans a save, in place of the one that waits. */
  const schedule = (save: Save, delayMs = SAVE_DEBOUNCE_MS) => {
    cancel();
    waiting = { save, timer: setTimeout(flush, delayMs) };
  };

  /** Plans another try of a failed save, unless a newer save waits, which includes it. */
  const retry = (save: Save) => {
    if (!waiting) schedule(save, SAVE_RETRY_MS);
  };

  return { schedule, retry, flush, cancel };
}

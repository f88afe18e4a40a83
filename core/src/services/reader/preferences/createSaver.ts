export const SAVE_DEBOUNCE_MS = 600;
/** How long a change that couldn't be saved waits to be saved anew. */
const SAVE_RETRY_MS = 30_000;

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

  /** For what couldn't be saved: the next change takes it along, if one comes before. */
  const retry = (save: Save) => {
    if (!waiting) schedule(save, SAVE_RETRY_MS);
  };

  return { schedule, retry, flush, cancel };
}

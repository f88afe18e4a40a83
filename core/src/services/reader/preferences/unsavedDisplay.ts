import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { mergeEdits } from "#core/data/outbox/mergeEdits.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

export const ALL_BOOKS = "all-books";

interface Unsaved {
  /** A book's id, or all books. */
  scope: string;
  prefs: BookOverrides;
  /** The fields that are not saved yet. */
  edited: string[];
  isCleared?: boolean;
}

interface UnsavedChanges extends BookOverrides {
  /** They follow upon the removal of all that was stored. */
  isCleared?: boolean;
}

/** By their scopes. */
const unsavedDisplay = keptForNextStart<Record<string, UnsavedChanges>>("corvane-unsaved-display", {});

/** What isn't saved when the window closes is there at the next start. */
export function keepWhenClosing(unsaved: () => Unsaved[]): void {
  globalThis.window?.addEventListener("pagehide", () => {
    for (const { scope, prefs, edited, isCleared } of unsaved()) {
      if (edited.length === 0 && !isCleared) continue;
      const changes = { ...mergeEdits<BookOverrides>({}, prefs, edited), isCleared };
      unsavedDisplay.write({ ...unsavedDisplay.read(), [scope]: changes });
    }
  });
}

/** Gives the changes that an earlier window left, once: to be asked for when they can be saved. */
export function takeUnsaved(scope: string): UnsavedChanges | undefined {
  const { [scope]: changes, ...others } = unsavedDisplay.read();
  if (changes) unsavedDisplay.write(others);
  return changes;
}

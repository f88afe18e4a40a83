import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { mergeEdits } from "#core/data/outbox/mergeEdits.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";

export const ALL_BOOKS = "all-books";

interface Unsaved {
  /** The id of a book, or `ALL_BOOKS`. */
  scope: string;
  prefs: BookOverrides;
  /** The fields that are not saved yet. */
  edited: string[];
  isCleared?: boolean;
}

interface UnsavedChanges extends BookOverrides {
  /** True when the stored preferences have to be deleted before these changes. */
  isCleared?: boolean;
}

/** The unsaved changes by their scopes. */
const unsavedDisplay = keptForNextStart<Record<string, UnsavedChanges>>("corvane-unsaved-display", {});

/** Keeps for the next start what isn't saved when the window closes. */
export function keepWhenClosing(unsaved: () => Unsaved[]): void {
  globalThis.window?.addEventListener("pagehide", () => {
    for (const { scope, prefs, edited, isCleared } of unsaved()) {
      if (edited.length === 0 && !isCleared) continue;
      const changes = { ...mergeEdits<BookOverrides>({}, prefs, edited), isCleared };
      unsavedDisplay.write({ ...unsavedDisplay.read(), [scope]: changes });
    }
  });
}

/** Gives the changes that an earlier window left unsaved, and forgets them. To be called when they can be saved. */
export function takeUnsaved(scope: string): UnsavedChanges | undefined {
  const { [scope]: changes, ...others } = unsavedDisplay.read();
  if (changes) unsavedDisplay.write(others);
  return changes;
}

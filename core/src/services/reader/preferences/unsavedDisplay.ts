import { platform } from "#core/base/registry/platform.ts";
import type { BookOverrides } from "#core/data/backend/records.ts";
import { mergeEdits } from "#core/data/preferences/mergeEdits.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

const STORAGE_KEY = "corvane-unsaved-display";
export const ALL_BOOKS = "all-books";

interface Unsaved {
  /** A book's id, or all books. */
  scope: string;
  prefs: BookOverrides;
  /** The fields that are not saved yet. */
  edited: string[];
}

/**
 * A window that closes has no time left for the database. What it puts into the page's storage is there at the next
 * start.
 */
export function keepWhenClosing(unsaved: () => Unsaved): void {
  globalThis.window?.addEventListener("pagehide", () => {
    const { scope, prefs, edited } = unsaved();
    if (edited.length > 0) write({ ...read(), [scope]: mergeEdits<BookOverrides>({}, prefs, edited) });
  });
}

/** Gives the changes that an earlier window left, once: to be asked for when they can be saved. */
export function takeUnsaved(scope: string): BookOverrides | undefined {
  const { [scope]: changes, ...others } = read();
  if (changes) write(others);
  return changes;
}

function read(): Record<string, BookOverrides> {
  return JSON.parse(platform.storage.get(STORAGE_KEY) ?? "{}");
}

function write(unsaved: Record<string, BookOverrides>): void {
  platform.storage.set(STORAGE_KEY, JSON.stringify(unsaved));
}

onPersonLeaves({ erase: async () => platform.storage.remove(STORAGE_KEY) });

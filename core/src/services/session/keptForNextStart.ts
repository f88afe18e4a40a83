import { platform } from "#core/base/registry/platform.ts";
import { onPersonLeaves } from "./onPersonLeaves.ts";

/**
 * For a window that closes, which has no time left for the database: what it puts into the page's storage is there when the
 * same person starts the program again.
 */
export function keptForNextStart<Kept>(storageKey: string, nothing: Kept) {
  onPersonLeaves({ erase: async () => platform.storage.remove(storageKey) });
  return {
    read: (): Kept => JSON.parse(platform.storage.get(storageKey) ?? "null") ?? nothing,
    write: (kept: Kept) => platform.storage.set(storageKey, JSON.stringify(kept)),
  };
}

import { platform } from "#core/base/registry/platform.ts";
import { currentOwnerId } from "#core/data/mirror/owner.ts";
import { onPersonLeaves } from "./onPersonLeaves.ts";

/**
 * Keeps something in the page's storage until the same person comes back. For a window that closes, or a session that
 * ends, which leaves no time for the database.
 */
export function keptForNextStart<Kept extends object>(storageKey: string, nothing: Kept) {
  const ownKey = () => `${storageKey}:${currentOwnerId()}`;
  onPersonLeaves({
    async erase(isForGood) {
      if (isForGood) platform.storage.remove(ownKey());
      platform.storage.remove(storageKey);
    },
  });
  return {
    // Earlier versions had one entry for whoever was signed in.
    read: (): Kept =>
      JSON.parse(platform.storage.get(ownKey()) ?? platform.storage.get(storageKey) ?? "null") ?? nothing,
    write(kept: Kept) {
      if (Object.keys(kept).length === 0) platform.storage.remove(ownKey());
      else platform.storage.set(ownKey(), JSON.stringify(kept));
      platform.storage.remove(storageKey);
    },
  };
}

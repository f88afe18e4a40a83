import { platform } from "#core/base/registry/platform.ts";
import { currentOwnerId } from "#core/data/mirror/owner.ts";
import { onPersonLeaves } from "./onPersonLeaves.ts";

/**
 * For a window that closes, or a session that ends, which leaves no time for the database: what it puts into the page's storage
 * is there when the same person comes back.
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
    // Earlier versions kept it for whoever was signed in.
    read: (): Kept =>
      JSON.parse(platform.storage.get(ownKey()) ?? platform.storage.get(storageKey) ?? "null") ?? nothing,
    write(kept: Kept) {
      if (Object.keys(kept).length === 0) platform.storage.remove(ownKey());
      else platform.storage.set(ownKey(), JSON.stringify(kept));
      platform.storage.remove(storageKey);
    },
  };
}

import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { type PlatformStorage, pagePlatform } from "#core/base/registry/platform.ts";
import { inObjectStore } from "#core/base/storage/inObjectStore.ts";
import { SESSION_TOKEN_KEY } from "./desktopSessionProvider.ts";

const COPY = { database: "corvane-storage", store: "copy" };
/** Marks a storage that was copied before. It is missing when the page's storage is new, or was lost. */
const MARK = "corvane-storage-copied";

const { storage } = pagePlatform;
/** The changes that the copy doesn't have yet; null for what was removed. */
const changes = new Map<string, string | null>();
let isCopying = false;
let restoring: Promise<void> | undefined;

/**
 * The page's storage, with a copy in its object database. The browser empties the former when it can't write it, as on
 * a full disk: the reader would be signed out, and a guest for good.
 */
export const copiedStorage: PlatformStorage = {
  get: storage.get,
  set(key, value) {
    storage.set(key, value);
    copy(key, value);
  },
  remove(key) {
    storage.remove(key);
    copy(key, null);
  },
};

/** To be called at start-up. Where the storage was lost, the page begins anew with the copy. */
export function restoreStorage(): void {
  if (storage.get(MARK) !== null) return;
  restoring = restore().catch((error) => clientLogger.warn("[storage] copy not usable", error));
}

async function restore(): Promise<void> {
  const keys = await inObjectStore(COPY, "readonly", (copy) => copy.getAllKeys());
  const values: string[] = await inObjectStore(COPY, "readonly", (copy) => copy.getAll());
  const kept = new Map(keys.map((key, index) => [String(key), values[index] ?? ""]));
  const session = storage.get(SESSION_TOKEN_KEY);
  // Whoever has signed in since must not get what may be somebody else's.
  const isLost = kept.size > 0 && (session === null || session === kept.get(SESSION_TOKEN_KEY));
  if (isLost) {
    for (const [key, value] of kept) storage.set(key, value);
    storage.set(MARK, "1");
    clientLogger.error("[storage] lost, and taken from its copy", { keys: kept.size });
    location.reload();
    // Never resolves, so that nothing which this page has stored gets into the copy.
    return new Promise(() => {});
  }
  for (const key of kept.keys()) changes.set(key, null);
  for (const [key, value] of Object.entries(localStorage)) changes.set(key, value);
  await copyChanges();
  storage.set(MARK, "1");
}

function copy(key: string, value: string | null): void {
  changes.set(key, value);
  Promise.resolve(restoring)
    .then(copyChanges)
    // The changes wait for the next copy.
    .catch((error) => clientLogger.warn("[storage] not copied", error));
}

async function copyChanges(): Promise<void> {
  if (isCopying) return;
  isCopying = true;
  try {
    while (changes.size > 0) {
      const batch = [...changes];
      await inObjectStore(COPY, "readwrite", (copy) => {
        for (const [key, value] of batch) {
          if (value === null) copy.delete(key);
          else copy.put(value, key);
        }
        return copy.count();
      });
      for (const [key, value] of batch) if (changes.get(key) === value) changes.delete(key);
    }
  } finally {
    isCopying = false;
  }
}

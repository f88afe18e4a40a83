import { setPlatform } from "../platform.ts";

export interface MemoryPlatform {
  /** The key-value storage. */
  storage: Map<string, string>;
  /** The addresses that code outside the router has gone to. */
  visited: string[];
}

/** Gives the code under test an installed program's platform that remembers everything in memory. */
export function installMemoryPlatform(): MemoryPlatform {
  const storage = new Map<string, string>();
  const visited: string[] = [];
  setPlatform({
    storage: {
      get: (key) => storage.get(key) ?? null,
      // A browser's storage turns every value into text, too.
      set: (key, value) => void storage.set(key, String(value)),
      remove: (key) => void storage.delete(key),
    },
    setTheme() {},
    navigate: (path) => void visited.push(path),
    origin: "app://corvane",
    installed: true,
  });
  return { storage, visited };
}

import { pagePlatform, setPlatform } from "../platform.ts";

/** Gives the page's platform a secure storage, on a disk that can be full. */
export function installSecureDisk(): { isFull: boolean } {
  const secrets = new Map<string, string>();
  const disk = { isFull: false };
  setPlatform({
    ...pagePlatform,
    secureStorage: {
      get: async (key) => secrets.get(key) ?? null,
      async set(key, value) {
        if (disk.isFull) throw new Error("disk full");
        secrets.set(key, value);
      },
    },
  });
  return disk;
}

// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { inObjectStore } from "#core/base/storage/inObjectStore.ts";
import { installMemoryObjectStore } from "#core/base/storage/testing/memoryObjectStore.ts";
import { SESSION_TOKEN_KEY } from "./desktopSessionProvider.ts";

const MARK = "corvane-storage-copied";

/**
 * Stands in for the real reload, which the code under test calls after it has restored the
 * storage.
 */
const reload = vi.fn();
beforeEach(() => {
  installMemoryObjectStore();
  localStorage.clear();
  vi.stubGlobal("location", { reload });
  vi.spyOn(console, "error").mockReturnValue();
});

/**
 * Reads the copy directly in the object database; undefined means that the key isn't there.
 */
const copied = (key: string) =>
  inObjectStore({ database: "corvane-storage", store: "copy" }, "readonly", (store) => store.get(key));

/** Starts the page, which stores something at once, and tells what it has when its copy has been looked at. */
async function begin(atOnce: Record<string, string | null>): Promise<Record<string, string>> {
  // A fresh module stands for a fresh page: its waiting changes and its restoring promise start
  // empty, while the object database stays as the last page left it.
  vi.resetModules();
  const { copiedStorage, restoreStorage } = await import("./copiedStorage.ts");
  restoreStorage();
  for (const [key, value] of Object.entries(atOnce)) {
    if (value === null) copiedStorage.remove(key);
    else copiedStorage.set(key, value);
  }
  // The mark is set last, both after restoring and after the first full copy, so it shows the end
  // of either way. If it was there from the start, this passes at once.
  await expect.poll(() => localStorage.getItem(MARK)).toBe("1");
  const { [MARK]: _, ...stored } = { ...localStorage };
  return stored;
}

test("what the page has lost comes back each time, whatever it stores as it begins without it", async () => {
  const stored = { [SESSION_TOKEN_KEY]: "Ida's", locale: "de" };
  await begin(stored);
  for (const times of [1, 2]) {
    localStorage.clear();
    // With no session token the storage counts as lost, so the copy wins over the new locale: "en"
    // becomes "de" again.
    expect(await begin({ [SESSION_TOKEN_KEY]: null, locale: "en" })).toEqual(stored);
    expect(reload).toHaveBeenCalledTimes(times);
  }
  // The same token as in the copy means the same reader, so this counts as lost, too.
  localStorage.clear();
  expect(await begin({ [SESSION_TOKEN_KEY]: "Ida's" })).toEqual(stored);
});

test("what an earlier version has stored is copied, too", async () => {
  localStorage.setItem("locale", "de");
  await begin({});
  expect(await copied("locale")).toBe("de");
});

test("a page that has lost nothing doesn't begin anew", async () => {
  await begin({ [SESSION_TOKEN_KEY]: "Ida's" });
  reload.mockClear();
  await begin({});
  // After this time the copy has been looked at, if it is looked at at all.
  for (let look = 0; look < 5; look += 1) await copied(SESSION_TOKEN_KEY);
  expect(reload).not.toHaveBeenCalled();
});

test("whoever signs in on a page that has lost its storage never gets what was another's", async () => {
  // The copy now holds Ida's token and shelf. Ben's token differs from hers, so nothing is
  // restored and the copy is replaced by his storage. In the second round the copy holds his token
  // alone.
  await begin({ [SESSION_TOKEN_KEY]: "Ida's", shelf: "Ida's" });
  const stored = { [SESSION_TOKEN_KEY]: "Ben's" };
  for (const _time of [1, 2]) {
    localStorage.clear();
    expect(await begin(stored)).toEqual(stored);
  }
});

test("what was removed doesn't come back, and what couldn't be copied is copied with the next change", async () => {
  await begin({ [SESSION_TOKEN_KEY]: "Ida's" });
  const { copiedStorage } = await import("./copiedStorage.ts");
  await expect.poll(() => copied(SESSION_TOKEN_KEY)).toBe("Ida's");
  copiedStorage.remove(SESSION_TOKEN_KEY);
  expect(copiedStorage.get(SESSION_TOKEN_KEY)).toBeNull();
  await expect.poll(() => copied(SESSION_TOKEN_KEY)).toBeUndefined();

  const { indexedDB } = globalThis;
  // The copying fails at its first step, so the locale stays among the waiting changes until
  // setting the theme starts another copy, which writes both.
  const open = vi.fn(() => {
    throw new Error("the disk is full");
  });
  vi.stubGlobal("indexedDB", { open });
  copiedStorage.set("locale", "de");
  await expect.poll(() => open.mock.calls.length).toBe(1);
  vi.stubGlobal("indexedDB", indexedDB);
  copiedStorage.set("theme", "dark");
  await expect.poll(() => copied("locale")).toBe("de");
});

test("what changes while its earlier value is being copied gets into the copy, too", async () => {
  await begin({});
  const { copiedStorage } = await import("./copiedStorage.ts");
  copiedStorage.set("locale", "de");
  // After this time the copying has begun, but not ended.
  for (let turn = 0; turn < 5; turn += 1) await Promise.resolve();
  // The running batch still holds "de". When it is written, the waiting value is "en" and so isn't
  // dropped, and the loop goes round once more.
  copiedStorage.set("locale", "en");
  await expect.poll(() => copied("locale")).toBe("en");
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryDatabase, type MemoryDatabase } from "../sqlite/testing/memoryBridge.ts";
import { DICT_CACHE_MAX_ROWS, getSqliteDictCache } from "./SqliteDictCache.ts";

const cache = getSqliteDictCache();
let memory: MemoryDatabase;
beforeEach(() => {
  memory = installMemoryDatabase();
  vi.useFakeTimers({ toFake: ["Date"], now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
  memory.close();
});

test("a word is found in any letter case, for its own target language only", async () => {
  await cache.set("House", "en", "de", { word: "House", meaning: "Haus" });
  await cache.set("house", "en", "fr", { word: "House", meaning: "maison" });
  expect(await cache.get("HOUSE", "en", "de")).toEqual({ word: "House", meaning: "Haus" });
  expect(await cache.get("house", "en", "fr")).toMatchObject({ meaning: "maison" });
  expect(await cache.get("house", "en", "it")).toBeNull();
  const words = ["House", "Mouse"].map((word) => ({ word, language: "en", targetLanguage: "de", entry: { word } }));
  await cache.addMissing(words);
  expect([await cache.get("house", "en", "de"), await cache.get("mouse", "en", "de")]).toEqual([
    { word: "House", meaning: "Haus" },
    { word: "Mouse" },
  ]);
  await cache.clear();
  expect(await cache.get("house", "en", "de")).toBeNull();
});

test("a German word with a capital is another one, also where an older version kept both in one place", async () => {
  await cache.set("Weg", "de", "en", { word: "Weg", meaning: "way" });
  expect(await cache.get("weg", "de", "en")).toBeNull();
  await cache.set("weg", "de", "en", { word: "weg", meaning: "away" });
  expect(await cache.get("Weg", "de", "en")).toMatchObject({ meaning: "way" });
  await cache.clear();
  await cache.set("arm", "de", "en", { word: "Arm", meaning: "arm" });
  expect(await cache.get("Arm", "de", "en")).toMatchObject({ meaning: "arm" });
  expect(await cache.get("arm", "de", "en")).toBeNull();
});

test("the entry unused for longest makes room", async () => {
  const words = Array.from({ length: DICT_CACHE_MAX_ROWS }, (_, index) => `w${index}`);
  await cache.addMissing(words.map((word) => ({ word, language: "de", targetLanguage: "en", entry: { word } })));
  vi.setSystemTime(2000);
  await cache.get("w0", "de", "en");
  await cache.set("w1", "de", "en", { word: "w1", meaning: "again" });
  await cache.set("new", "de", "en", { word: "new" });
  const found = await Promise.all(["w0", "w1", "w2", "w3", "new"].map((word) => cache.get(word, "de", "en")));
  expect(found.map((entry) => entry?.word)).toEqual(["w0", "w1", undefined, "w3", "new"]);
});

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
  await cache.set("Haus", "de", "en", { word: "Haus", meaning: "house" });
  await cache.set("haus", "de", "fr", { word: "Haus", meaning: "maison" });
  expect(await cache.get("HAUS", "de", "en")).toEqual({ word: "Haus", meaning: "house" });
  expect(await cache.get("haus", "de", "fr")).toMatchObject({ meaning: "maison" });
  expect(await cache.get("haus", "de", "it")).toBeNull();
  const words = ["Haus", "Maus"].map((word) => ({ word, language: "de", targetLanguage: "en", entry: { word } }));
  await cache.addMissing(words);
  expect([await cache.get("haus", "de", "en"), await cache.get("maus", "de", "en")]).toEqual([
    { word: "Haus", meaning: "house" },
    { word: "Maus" },
  ]);
  await cache.clear();
  expect(await cache.get("haus", "de", "en")).toBeNull();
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

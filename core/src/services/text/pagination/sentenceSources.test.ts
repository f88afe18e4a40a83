import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import { enrichHere } from "../enrichment/testing/enrichHere.ts";
import { loadParagraphOverrides, upsertParagraphOverride } from "../overrides/paragraphOverrides.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import { newSentences, storedSentences } from "./sentenceSources.ts";

let memory: MemoryDatabase;
beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  memory = installMemoryDatabase();
});
afterEach(() => {
  vi.unstubAllGlobals();
  memory.close();
});

async function paragraphsOf(rawContent: string, signal = new AbortController().signal): Promise<string[]> {
  const corrections = await loadParagraphOverrides("b");
  const texts: string[] = [];
  const text = { rawContent, chapters: { stored: [], manual: [] }, corrections, textVersion: "t" };
  for await (const portion of newSentences({ ...text, signal })) {
    texts.push(...portion.map(({ displayText }) => displayText.trim()));
  }
  return texts.filter(Boolean);
}

test("a correction follows its paragraph to another place in the book, and is found there from then on", async () => {
  enrichHere();
  const text = "Eins.\n\nZwei.\n\nDrei.";
  expect(await paragraphsOf(text)).toEqual(["Eins.", "Zwei.", "Drei."]);
  await upsertParagraphOverride("b", 0, "ZWEI.", "Zwei.");
  expect(await paragraphsOf(text)).toEqual(["Eins.", "ZWEI.", "Drei."]);
  expect(await loadParagraphOverrides("b")).toMatchObject([{ paragraphIdx: 1, text: "ZWEI." }]);
});

test("who waits to search a new text is told to wait no longer when it has corrections", async () => {
  enrichHere();
  const { signal } = new AbortController();
  const calls = async () => {
    const newText = { add: vi.fn(), end: vi.fn(), drop: vi.fn() };
    const corrections = await loadParagraphOverrides("b");
    const text = { rawContent: "Eins.", chapters: { stored: [], manual: [] }, corrections, textVersion: "t" };
    for await (const _portion of newSentences({ ...text, newText, signal }));
    return [newText.end, newText.drop].map(({ mock }) => mock.calls.length > 0);
  };
  // Once it has ended there is nothing left to drop.
  expect(await calls()).toEqual([true, true]);
  await upsertParagraphOverride("b", 0, "EINS.", "Eins.");
  expect(await calls()).toEqual([false, true]);
});

test("a text that can't be cut into sentences is a failure, and none that is waited for", async () => {
  enrichHere((post) => ({ kind }) => {
    if (kind === "init") post({ kind: "error", message: "broken" });
  });
  await expect(paragraphsOf("Eins.")).rejects.toThrow("broken");
  enrichHere(() => () => {});
  const leaving = new AbortController();
  const left = paragraphsOf("Eins.", leaving.signal);
  leaving.abort();
  await expect(left).rejects.toThrow("aborted");
});

test("stored sentences come in portions, to the last one", () => {
  const records = Array.from({ length: 2001 }, (_, sentenceIdx) => ({ sentenceIdx }) as SentenceRecord);
  expect([...storedSentences(records)].flat()).toEqual(records);
  expect([...storedSentences(records, 1500)].flat()).toEqual(records.slice(1500));
});

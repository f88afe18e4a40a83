import { afterEach, expect, test, vi } from "vitest";
import type { ManualTocEntry } from "#core/data/backend/records/notes.ts";
import { enrichHere } from "#core/text/enrichment/testing/enrichHere.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { ensureTocSet } from "./ensureTocSet.ts";

afterEach(() => void vi.unstubAllGlobals());

test("a book has its chapters, but none of one that was left while they were looked for", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  enrichHere();
  const titles = () => useReaderStore.getState().toc.map(({ title }) => title);
  const chapters = { stored: [{ title: "Eins", level: 1, charOffset: 0 }], manual: [] };
  const leaving = new AbortController();
  const late = ensureTocSet("Eins\n\nEs regnete.", chapters, leaving.signal);
  leaving.abort();
  await late;
  expect(titles()).toEqual([]);
  await ensureTocSet("Eins\n\nEs regnete.", chapters, new AbortController().signal);
  expect(titles()).toEqual(["Eins"]);
  // Readers can add chapters to a book that has none.
  const own = { id: "c", title: "Regen", level: 1, rawStart: 6, hidden: false } as ManualTocEntry;
  await ensureTocSet("Eins\n\nEs regnete.", { stored: [], manual: [own] }, new AbortController().signal);
  expect(titles()).toEqual(["Regen"]);
});

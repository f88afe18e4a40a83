// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { render, settle } from "#design/testing/render.ts";
import { LoadVocabulary } from "./LoadVocabulary.ts";

test("a book has its marked words, and those from before places were kept get theirs once it is laid out", async () => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  const word = { id: "w1", bookId: "local_a", word: "See", baseForm: "See", forms: ["see"], language: "de", page: 1 };
  const listByBook = async () => ({ entries: [{ ...word, rawStart: null, context: null, createdAt: "" }], total: 1 });
  const patchRawStart = vi.fn(async () => {});
  setRepositories({ vocabulary: { listByBook, patchRawStart } as never });
  setStorageProviders({ dictCache: { addMissing: async () => {} } as never });
  openPage("Im Wald am See.");
  useReaderStore.setState({ paginationState: "building" });
  render(<LoadVocabulary />);
  await settle();
  expect([useReaderStore.getState().vocabularyEntries.length, patchRawStart.mock.calls]).toEqual([1, []]);
  act(() => useReaderStore.setState({ paginationState: "ready" }));
  await settle();
  expect(patchRawStart.mock.calls).toEqual([["w1", 11]]);
});

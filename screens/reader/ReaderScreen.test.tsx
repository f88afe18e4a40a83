// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { BookDetail } from "#core/data/backend/records/books.ts";
import { HybridPreferencesRepository } from "#core/data/preferences/HybridPreferencesRepository.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderScreen } from "./ReaderScreen.tsx";

let study: Study;
const loadDetail = vi.fn(async (id: string) => {
  const book = { id, title: `Book ${id}`, language: "de", content: "Im Wald am See." };
  return { book, toc: [], progress: null } as unknown as BookDetail;
});

beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  study = await installStudy();
  setRepositories({ books: { loadDetail } as never, preferences: HybridPreferencesRepository });
});
afterEach(() => study.memory.close());

const open = (address: string) =>
  showScreen(
    <Routes>
      <Route path="/read/:bookId" element={<ReaderScreen />} />
    </Routes>,
    address,
  );
const shownText = () => document.body.textContent;

test("a book that can't be loaded says so, and the next one opens all the same", async () => {
  loadDetail.mockRejectedValueOnce(new Error("disk"));
  const shown = await open("/read/local_a");
  expect(shownText()).toBe(
    "Couldn’t open this bookThe file may have moved, or it isn’t a format we can read.Back to Bookshelf",
  );
  act(() => shown.navigate("/read/local_b"));
  await settle();
  expect(byTestId("reader-header").textContent).toContain("Book local_b");
});

test("a book that takes its time is waited for in the reader, and has its marked words all the same", async () => {
  const late = Promise.withResolvers<BookDetail>();
  const entries = [{ id: "w", word: "Wald", baseForm: "Wald", language: "de", forms: ["Wald"] }];
  setRepositories({ vocabulary: { listByBook: async () => ({ entries, total: 1 }) } as never });
  loadDetail.mockReturnValueOnce(late.promise);
  await open("/read/local_a");
  await expect.poll(() => act(async () => document.querySelector("[data-testid=reader-skeleton]"))).not.toBeNull();
  late.resolve(await loadDetail("local_a"));
  const marked = () => useReaderStore.getState().vocabularyEntries.map(({ word }) => word);
  await expect.poll(() => act(async () => marked())).toEqual(["Wald"]);
});

test("a book of the account that is out of reach is asked for again", async () => {
  loadDetail.mockRejectedValueOnce(new TypeError("Failed to fetch"));
  await open("/read/cloud");
  expect(shownText()).toBe("Network error. Please try again.RetryBack to Bookshelf");
  click(document.querySelector("button")!);
  await settle();
  expect(byTestId("reader-header").textContent).toContain("Book cloud");
});

test("a link into a book leads to its place once: a reload comes back to the reader's own", async () => {
  const shown = await open("/read/local_a?page=3&at=3&recall=1");
  expect(useReaderStore.getState().serverRawStart).toBe(3);
  expect(shown.address).toBe("/read/local_a?recall=1");
  // A link can also lead to the very first word.
  act(() => shown.navigate("/read/local_b?at=0"));
  await settle();
  expect(useReaderStore.getState().serverRawStart).toBe(0);
  // The Back key leads to the page that had the link.
  act(() => shown.navigate(-1));
  await settle();
  expect(shown.address).toBe("/read/local_a?recall=1");
});

import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { HybridBookmarksRepository } from "#core/data/bookmarks/HybridBookmarksRepository.ts";
import { createLocalOnly } from "#core/data/books/createLocalOnly.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { installMemoryDatabase, type MemoryDatabase } from "#core/data/sqlite/testing/memoryBridge.ts";
import type { Page } from "#core/text/pages/pages.ts";
import type { PageMemCache } from "#core/text/storage/PageMemCache.ts";
import type { ReadingPosition } from "../readerState.ts";
import { openPage } from "../testing/openPage.ts";
import { useReaderStore } from "../useReaderStore.ts";
import {
  addBookmark,
  bookmarkPage,
  deleteBookmark,
  goToBookmark,
  loadBookmarks,
  readerPlace,
  selectCurrentBookmark,
} from "./bookmarkOps.ts";

const BOOK = { title: "", author: null, language: "de", contentHash: "", toc: [], isbn: null, cover: null };
const store = () => useReaderStore.getState();
const current = () => selectCurrentBookmark(store());

/** Every page begins with the same words. */
function showPage(pageNumber: number, pageChars = 100) {
  const rawStart = (pageNumber - 1) * pageChars;
  const anchorService = { current: () => ({ text: "Es regnete.", sentenceIdx: 0 }), rawStart: () => rawStart };
  const currentPage = { pageNumber, rawStart, rawEnd: rawStart + pageChars } as Page;
  useReaderStore.setState({ currentPage, anchorService: anchorService as ReadingPosition });
}

let memory: MemoryDatabase;
let bookId: string;
beforeAll(() => loadMessages("en"));
beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  memory = installMemoryDatabase();
  setRepositories({ bookmarks: HybridBookmarksRepository });
  store().reset();
  ({ bookId } = await createLocalOnly({ ...BOOK, content: "" }, ""));
  store().setBook({ id: bookId } as Book);
});
afterEach(() => memory.close());

test("a page that another computer has marked meanwhile gets no second bookmark, unless with a label", async () => {
  const pages = [0, 100, 200].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  useReaderStore.setState({ pageIndex: { pages } });
  showPage(2);
  await HybridBookmarksRepository.create(bookId, { page: 3, rawStart: 150 });
  await loadBookmarks(bookId);
  expect(current()).toBeDefined();
  for (const label of ["", "da"]) expect(await addBookmark(label)).toBe(true);
  expect(store().bookmarks.map(({ label }) => label)).toEqual([undefined, "da"]);
  showPage(1);
  await addBookmark("");
  expect(current()).toMatchObject({ page: 1, rawStart: 0 });
});

test("a place is marked once however often it is pressed, and keeps its sentence for the list", async () => {
  for (const [text, rawStart] of [
    ["Es regnete.", 0],
    ["Der Wald war still.", 12],
  ] as const) {
    openPage("Es regnete. Der Wald war still.", bookId);
    const anchorService = { current: () => ({ text: "Es regnete." }), rawStart: () => rawStart } as ReadingPosition;
    useReaderStore.setState({ anchorService, bookmarks: [] });
    const presses = [addBookmark(""), addBookmark("")];
    expect(await Promise.all(presses)).toEqual([true, false]);
    expect(store().bookmarks).toMatchObject([{ page: 1, anchorText: text, rawStart }]);
    expect(await addBookmark("")).toBe(true);
    expect(store().bookmarks).toHaveLength(1);
    expect(current()).toBe(store().bookmarks[0]);
    store().setBookmarks([]);
    await loadBookmarks(bookId);
    expect(store().bookmarks.map((bookmark) => bookmark.rawStart)).toContain(rawStart);
  }
});

test("a bookmark of the book before that is stored late doesn't let a place of this one be marked twice", async () => {
  const stored = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const waiting = stored.values();
  const create: typeof HybridBookmarksRepository.create = async (...bookmark) => {
    await waiting.next().value?.promise;
    return HybridBookmarksRepository.create(...bookmark);
  };
  setRepositories({ bookmarks: { ...HybridBookmarksRepository, create } });
  const { bookId: next } = await createLocalOnly({ ...BOOK, content: "x" }, "");
  const first = addBookmark("");
  store().setBook({ id: next } as Book);
  const second = addBookmark("");
  stored[0]?.resolve();
  await first;
  expect(await addBookmark("")).toBe(false);
  stored[1]?.resolve();
  expect(await second).toBe(true);
  expect(store().bookmarks).toMatchObject([{ bookId: next }]);
});

test("a bookmark keeps the beginning of a long sentence", () => {
  openPage(`${"und dann ".repeat(100)}.`, bookId);
  const anchorService = { current: () => ({ text: "" }), rawStart: () => 0 } as ReadingPosition;
  useReaderStore.setState({ anchorService });
  expect(readerPlace().anchorText).toHaveLength(200);
});

test("a bookmark marks its own page, at any text size", async () => {
  showPage(3);
  const place = readerPlace();
  showPage(4);
  expect(await addBookmark("", place)).toBe(true);
  showPage(3);
  expect(current()).toMatchObject({ page: 3, rawStart: 200 });
  showPage(2);
  expect(current()).toBeUndefined();
  showPage(5, 50);
  expect(current()).toBeDefined();
  const pages = [0, 50, 100, 150, 200].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  const awaitPage = vi.fn(() => new Promise<Page>(() => {}));
  useReaderStore.setState({
    pageIndex: { pages },
    sentenceReader: { awaitPage } as Partial<PageMemCache> as PageMemCache,
  });
  goToBookmark(store().bookmarks[0]!);
  expect(awaitPage).toHaveBeenCalledWith(5);

  // A bookmark from before places were kept is found by its words.
  store().setBookmarks([{ ...store().bookmarks[0]!, rawStart: null }]);
  expect(current()).toBeDefined();
  for (const known of [pages, []]) expect(bookmarkPage(store().bookmarks[0]!, { pages: known })).toBe(3);
  for (const anchorText of ["Es schneite.", undefined]) {
    store().setBookmarks([{ ...store().bookmarks[0]!, anchorText }]);
    expect(current()).toBeUndefined();
    // The reader's place isn't known yet.
    useReaderStore.setState({ anchorService: null });
  }
});

test("a list that was asked for before a change doesn't undo it", async () => {
  showPage(1);
  await addBookmark("one");
  const [one] = store().bookmarks;
  const [read, changed] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const listByBook = async (id: string) => {
    const list = await HybridBookmarksRepository.listByBook(id);
    read.resolve();
    await changed.promise;
    return list;
  };
  setRepositories({ bookmarks: { ...HybridBookmarksRepository, listByBook } });
  const loading = loadBookmarks(bookId);
  await read.promise;
  expect(store().bookmarksLoading).toBe(true);
  await Promise.all([deleteBookmark(one!.id), addBookmark("two")]);
  changed.resolve();
  await loading;
  expect(store().bookmarks.map(({ label }) => label)).toEqual(["two"]);
  // The list is still empty when the book is opened.
  store().setBookmarks([]);
  const late = [loadBookmarks(bookId), addBookmark("three")];
  store().setBook({ id: "local_other" } as Book);
  await Promise.all(late);
  expect(store().bookmarks).toEqual([]);
});

test("failures are told, and change nothing", async () => {
  showPage(1);
  await addBookmark("one");
  await memory.database.exec("ALTER TABLE hybrid_bookmarks RENAME TO gone");
  for (const [act, toast] of [
    [() => addBookmark("two"), "Failed to save bookmark"],
    [() => deleteBookmark(store().bookmarks[0]!.id), "Failed to delete bookmark"],
    [() => loadBookmarks(bookId), "Failed to load bookmarks"],
  ] as const) {
    await act();
    expect(store().toastMessage).toBe(toast);
    expect(store()).toMatchObject({ bookmarks: [{ label: "one" }], bookmarkSaving: false, bookmarksLoading: false });
  }
  await loadMessages("de");
  useLocaleStore.setState({ locale: "de" });
  await addBookmark("drei");
  expect(store().toastMessage).toBe("Lesezeichen konnte nicht gespeichert werden");
  useLocaleStore.setState({ locale: "en" });
});

test("a list that brings a new bookmark before its creation is answered doesn't show it twice", async () => {
  showPage(1);
  const create: typeof HybridBookmarksRepository.create = async (...args) => {
    const created = await HybridBookmarksRepository.create(...args);
    await loadBookmarks(bookId);
    return created;
  };
  setRepositories({ bookmarks: { ...HybridBookmarksRepository, create } });
  await addBookmark("one");
  expect(store().bookmarks.map(({ label }) => label)).toEqual(["one"]);
});

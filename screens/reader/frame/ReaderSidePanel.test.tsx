// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import type { Bookmark, Note } from "#core/data/backend/records/notes.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { setRepositories } from "#core/data/repositories.ts";
import type { ReaderPanel } from "#core/reader/readerState.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { SentenceRecord } from "#core/text/sentences/sentences.ts";
import type { PageMemCache } from "#core/text/storage/PageMemCache.ts";
import { byTestId, click, press, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderSidePanel } from "./ReaderSidePanel.tsx";

vi.hoisted(() => {
  process.env.TZ = "Asia/Tokyo";
});

const goToPage = vi.fn(async () => {});
const createdAt = "2026-01-01T00:00:00.000Z";
const bookmark = { id: "m1", page: 7, rawStart: 60, label: "Mond", createdAt } as Bookmark;
const note = { id: "n1", page: 7, note: "eins", title: "", color: "yellow", startOffset: 60, createdAt } as Note;
const word = { id: "w1", word: "Mond", baseForm: null, page: 7, rawStart: 60, createdAt } as VocabularyEntry;

beforeEach(() => {
  goToPage.mockReset();
  openPage("Es war Nacht.");
  const pages = [0, 20, 50].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart }));
  useReaderStore.setState({ goToPage, pageIndex: { pages }, activePanel: "none" });
  useReaderStore.setState({ bookmarks: [bookmark], readingNotes: [note] });
  useReaderStore.getState().setVocabularyEntries([word]);
});

test.each<[ReaderPanel, string, number]>([
  ["bookmarks", "entry-row-open", 3],
  ["notes", "notes-list-item-open", 3],
  ["vocabulary", "vocab-item-open", 7],
])("an entry of the %s leads to its page, and the panel gives way", async (panel, entry, page) => {
  await showScreen(<ReaderSidePanel />);
  act(() => useReaderStore.setState({ activePanel: panel }));
  const row = async () => {
    await settle();
    return document.querySelector<HTMLElement>(`[data-testid=${entry}]`);
  };
  await expect.poll(row).not.toBeNull();
  click(byTestId(entry));
  expect(goToPage.mock.calls).toEqual([[page]]);
  expect(useReaderStore.getState().activePanel).toBe("none");
});

test("a note leads nowhere until its page is known, which its editor tells, too", async () => {
  const { pageIndex } = useReaderStore.getState();
  useReaderStore.setState({ pageIndex: null, activePanel: "notes" });
  await showScreen(<ReaderSidePanel />);
  await expect.poll(() => document.querySelector("[data-testid=notes-list-item]")).not.toBeNull();
  click(byTestId("notes-list-item-open"));
  expect([goToPage.mock.calls, useReaderStore.getState().activePanel]).toEqual([[], "notes"]);
  const page = () => document.querySelector("[data-testid=notes-list-item-location]")?.textContent;
  expect(page()).toBeUndefined();
  click(byTestId("note-edit-btn"));
  const pageOfEditor = () => byTestId("note-page-label").textContent;
  expect(pageOfEditor()).toBe("p. 1");
  act(() => useReaderStore.setState({ pageIndex }));
  expect(pageOfEditor()).toBe("p. 3");
  click(byTestId("note-cancel-btn"));
  expect(page()).toBe("Page 3");
  act(() => useReaderStore.setState({ pageIndex: { pages: pageIndex!.pages.slice(0, 2) } }));
  expect(page()).toBe("Page 2");
  // The time is that of the reader's clock.
  expect(document.querySelector("time")?.textContent).toBe("09:00");
});

test.each<[ReaderPanel, string, "bookmarks" | "readingNotes" | "vocabularyEntries"]>([
  ["bookmarks", "bookmark-delete-btn", "bookmarks"],
  ["notes", "note-delete-btn", "readingNotes"],
  ["vocabulary", "vocab-delete-btn", "vocabularyEntries"],
])("what is deleted in the %s is gone from the book", async (panel, button, list) => {
  const deleteById = vi.fn(async (_id: string) => {});
  const repository = { deleteById } as never;
  setRepositories({ bookmarks: repository, notes: repository, vocabulary: repository });
  await showScreen(<ReaderSidePanel />);
  act(() => useReaderStore.setState({ activePanel: panel }));
  const buttons = () => document.querySelectorAll<HTMLElement>(`[data-testid=${button}]`);
  await expect.poll(buttons).toHaveLength(1);
  // Notes and words are deleted only at the second press.
  for (let presses = 0; presses < 2 && buttons().length > 0; presses += 1) {
    click(buttons()[0]!);
    await settle();
  }
  expect([deleteById.mock.calls.length, useReaderStore.getState()[list]]).toEqual([1, []]);
});

test.each<[ReaderPanel, object, object, string]>([
  ["bookmarks", { bookmarksLoading: true }, { bookmarksLoading: false }, "Bookmarks1"],
  // The list stays while it is loaded anew.
  ["notes", { notesLoading: true, readingNotes: [] }, { readingNotes: [note] }, "Notes1 note"],
])("how many %s there are is said as soon as it is known", async (panel, before, after, head) => {
  await showScreen(<ReaderSidePanel />);
  act(() => useReaderStore.setState({ ...before, activePanel: panel }));
  await expect.poll(() => act(async () => document.querySelector("aside"))).not.toBeNull();
  const heads = [{}, after].map((change) => {
    act(() => useReaderStore.setState(change));
    return byTestId("drawer-header").textContent;
  });
  expect(heads).toEqual([head.replace(/1.*/, ""), head]);
});

test.each<[ReaderPanel, string]>([
  ["bookmarks", "No bookmarks yet"],
  ["notes", "No notes yet"],
  ["vocabulary", "No words marked yet"],
])("a panel without an entry says so: %s", async (panel, said) => {
  useReaderStore.setState({ bookmarks: [], bookmarksLoading: false, readingNotes: [], notesLoading: false });
  useReaderStore.setState({ vocabularyLoading: false, activePanel: panel });
  useReaderStore.getState().setVocabularyEntries([]);
  await showScreen(<ReaderSidePanel />);
  await expect.poll(() => act(async () => document.querySelector("aside")?.textContent)).toContain(said);
});

test.each<[ReaderPanel, string]>([
  ["bookmarks", "1.1.2026"],
  ["notes", "1. Januar 2026"],
])("in a German window the days of the %s are written in German", async (panel, day) => {
  await loadMessages("de");
  await showScreen(<ReaderSidePanel />);
  act(() => {
    useLocaleStore.setState({ locale: "de" });
    useReaderStore.setState({ bookmarksLoading: false, notesLoading: false, activePanel: panel });
  });
  await expect.poll(() => act(async () => document.querySelector("aside")?.textContent)).toContain(day);
  act(() => useLocaleStore.setState({ locale: "en" }));
});

test.each<[ReaderPanel, ReaderPanel]>([
  ["notes", "none"],
  ["chat", "chat"],
])("Escape in the %s leaves %s open", async (panel, left) => {
  await showScreen(
    <>
      <button type="button" data-testid="opener" aria-label="Open" />
      <ReaderSidePanel />
    </>,
  );
  byTestId("opener").focus();
  act(() => useReaderStore.setState({ activePanel: panel }));
  const frame = () => document.querySelector<HTMLElement>("aside");
  await expect.poll(() => act(async () => frame())).not.toBeNull();
  expect(frame()!.getAttribute("aria-label")).toBe(panel === "notes" ? "Notes" : "Chat");
  act(() => frame()!.querySelector("button")!.focus());
  if (panel === "notes") {
    // A dialog over the panel closes first.
    click(byTestId("note-share-btn"));
    press(document.body, "Escape");
    expect([document.querySelector("[data-testid=share-card-modal]"), frame() !== null]).toEqual([null, true]);
  }
  act(() => void document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  expect(useReaderStore.getState().activePanel).toBe(left);
  // After closing a panel, the focus is back on the button that opened it.
  expect(document.activeElement === byTestId("opener")).toBe(left === "none");
});

test("a word has its chapter, and its page in the newest layout, whatever is still heard of the last one", async () => {
  const { sentenceReader, currentPage } = useReaderStore.getState();
  const late = Promise.withResolvers<SentenceRecord[]>();
  const readSentences = (getAllSentences: () => Promise<SentenceRecord[]>) =>
    useReaderStore.setState({ sentenceReader: { ...sentenceReader!, getAllSentences } as PageMemCache });
  const onPage = (pageNumber: number) => currentPage!.sentences.map((sentence) => ({ ...sentence, pageNumber }));
  readSentences(() => late.promise);
  useReaderStore.setState({ toc: [{ title: "Nacht", level: 1, sentenceIndex: 0 }] });
  useReaderStore.getState().setVocabularyEntries([{ ...word, rawStart: 0 }]);
  await showScreen(<ReaderSidePanel />);
  act(() => useReaderStore.setState({ activePanel: "vocabulary" }));
  await expect.poll(() => document.querySelector("[data-testid=vocab-item]")).not.toBeNull();
  act(() => readSentences(async () => onPage(2)));
  await settle();
  await act(async () => late.resolve(onPage(9)));
  expect(byTestId("vocab-item-chapter").textContent).toBe("Nacht");
  // The list stays while another word is being marked.
  act(() => useReaderStore.getState().setVocabularyLoading(true));
  expect(byTestId("vocab-item")).toBeTruthy();
  click(byTestId("vocab-item-open"));
  // An old entry without a place in the text opens at its stored page.
  act(() => {
    useReaderStore.getState().setVocabularyEntries([{ ...word, rawStart: null }]);
    useReaderStore.getState().setActivePanel("vocabulary");
  });
  await settle();
  click(byTestId("vocab-item-open"));
  expect(goToPage.mock.calls).toEqual([[2], [7]]);
});

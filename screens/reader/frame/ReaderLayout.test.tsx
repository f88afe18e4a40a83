// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Note } from "#core/data/backend/records/notes.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { HybridBookmarksRepository } from "#core/data/bookmarks/HybridBookmarksRepository.ts";
import { getSqliteDictCache } from "#core/data/dictionary/SqliteDictCache.ts";
import { HybridInkRepository } from "#core/data/ink/HybridInkRepository.ts";
import { HybridNotesRepository } from "#core/data/notes/HybridNotesRepository.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useTocEditStore } from "#core/reader/contents/useTocEditStore.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { AnchorService } from "#core/reader/position/AnchorService.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { enrichHere } from "#core/text/enrichment/testing/enrichHere.ts";
import { loadParagraphOverrides, upsertParagraphOverride } from "#core/text/overrides/paragraphOverrides.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { runIdleWork } from "#design/testing/leftovers.ts";
import { byTestId, click, pointer, press, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { type ShownScreen, showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderLayout } from "./ReaderLayout.tsx";
import { READER_DIALOGS } from "./readerDialogs.ts";
import { READER_PANELS } from "./readerPanels.ts";

let study: Study;
let shown: ShownScreen;
const store = useReaderStore.getState;
const pageNumber = () => store().currentPage?.pageNumber;
/** All pages have the same text. */
const turnBy = (pages: number) => async () =>
  store().setCurrentPage({ ...store().currentPage!, pageNumber: pageNumber()! + pages });

beforeEach(async () => {
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  study = await installStudy();
  const searchService = { query: async () => [], prepare() {}, detach() {} } as never;
  setStorageProviders({ searchService, dictCache: getSqliteDictCache() });
  setRepositories({ bookmarks: HybridBookmarksRepository, ink: HybridInkRepository, notes: HybridNotesRepository });
  useReadingPrefsStore.setState({ status: "ready" });
  useBookPrefsStore.setState({ status: "ready", prefs: {} });
  store().setCurrentPage(openPage("Im Wald am See."));
  useReaderStore.setState({ nextPage: turnBy(1), prevPage: turnBy(-1) });
  const routes = (
    <Routes>
      <Route path="/read" element={<ReaderLayout />} />
      <Route path="*" element={<p>Shelf</p>} />
    </Routes>
  );
  shown = await showScreen(routes, "/read");
});
afterEach(() => study.memory.close());

const headerButton = (name: string) => document.querySelector<HTMLElement>(`[data-instance="${name}"]`)!;

const note = {
  id: "n1",
  startOffset: 3,
  endOffset: 7,
  highlightedText: "Wald",
  color: "green",
  createdAt: "2026-01-01T00:00:00.000Z",
} as Note;

type Finger = [x: number, y: number];

function touch(target: Element, type: string, ...fingers: Finger[]): void {
  const points = fingers.map(([clientX, clientY]) => ({ clientX, clientY }));
  const event = new Event(type, { bubbles: true });
  Object.assign(event, { touches: type === "touchend" ? [] : points, changedTouches: points });
  act(() => void target.dispatchEvent(event));
}

async function drag(target: Element, from: Finger, to: Finger): Promise<void> {
  touch(target, "touchstart", from);
  touch(target, "touchmove", to);
  touch(target, "touchend", to);
  await settle();
}

test("panels and dialogs are there before they are asked for, and not before the book is", async () => {
  const isThere = async () => {
    await act(async () => runIdleWork());
    await settle();
    return [READER_PANELS.vocabulary, READER_DIALOGS.aiSettings!].map((layer) => layer.isLoaded());
  };
  act(() => useReaderStore.setState({ paginationState: "building" }));
  expect(await isThere()).toEqual([false, false]);
  act(() => useReaderStore.setState({ paginationState: "ready" }));
  await expect.poll(isThere).toEqual([true, true]);
});

test("fingers turn the page, but not from a button, nor while they select or draw", async () => {
  const text = byTestId("reader-page");
  await drag(text, [400, 300], [200, 300]);
  expect(pageNumber()).toBe(2);
  // Pages can be turned by a swipe beside the page, too.
  await drag(byTestId("reader"), [200, 300], [400, 300]);
  expect(pageNumber()).toBe(1);
  await drag(headerButton("search-btn"), [400, 300], [200, 300]);
  // Near the edge the system has gestures of its own, which are shorter.
  await drag(text, [window.innerWidth - 9, 300], [window.innerWidth - 79, 300]);
  getSelection()?.selectAllChildren(document.querySelector('[data-word="Wald"]')!);
  await drag(text, [400, 300], [200, 300]);
  getSelection()?.removeAllRanges();
  click(headerButton("ink-pen-btn"));
  await drag(text, [400, 300], [200, 300]);
  for (const key of ["ArrowRight", "PageDown", "ArrowLeft", "PageUp"]) {
    press(window, key);
    await settle();
    expect(pageNumber()).toBe(1);
  }
  click(headerButton("ink-pen-btn"));
});

test("a finger that takes the page by its edge turns it once, and nothing else does; the copy goes with the book", async () => {
  const pageTurn = { l: "flip", m: "flip", s: "flip" } as const;
  act(() => useBookPrefsStore.setState({ prefs: { pageTurn } }));
  const text = byTestId("reader-page");
  expect(text.dataset.turnEffect).toBe("flip");
  const copies = () => document.querySelectorAll('[data-testid="page-curl"]').length;
  await drag(text, [400, 300], [380, 200]);
  await drag(headerButton("search-btn"), [400, 300], [200, 300]);
  touch(text, "touchstart", [400, 300], [500, 300]);
  touch(text, "touchmove", [200, 300], [500, 300]);
  expect([copies(), pageNumber()]).toEqual([0, 1]);
  touch(text, "touchstart", [400, 300]);
  touch(text, "touchmove", [380, 300]);
  touch(text, "touchmove", [200, 300]);
  expect([copies(), pageNumber()]).toEqual([1, 2]);
  act(() => shown.navigate("/"));
  expect(copies()).toBe(0);
  await settle();
  expect(pageNumber()).toBe(2);
});

test("keys and buttons turn the page to their own side, and a typed number leads to its page", async () => {
  const jumpToPage = vi.fn(async () => {});
  act(() => useReaderStore.setState({ jumpToPage }));
  const shownAfter = [];
  for (const turn of [
    () => press(window, "ArrowRight"),
    () => click(headerButton("next-page-btn")),
    () => press(window, "ArrowLeft"),
    () => click(headerButton("prev-page-btn")),
  ]) {
    turn();
    await settle();
    shownAfter.push([pageNumber(), document.querySelector("output")?.textContent]);
  }
  // A screen reader announces the number of the new page.
  expect(shownAfter).toEqual([2, 3, 2, 1].map((page) => [page, `Page ${page}`]));
  click(headerButton("page-indicator"));
  type(byTestId<HTMLInputElement>("page-input"), "7");
  press(byTestId("page-input"), "Enter");
  expect(jumpToPage.mock.calls).toEqual([[7]]);
  // After the jump, the keyboard's focus is on the page.
  expect(document.activeElement).toBe(byTestId("reader-area"));
});

test("the search gives the focus back to the button that opened it, and the player's button says what is heard", () => {
  const button = headerButton("search-btn");
  button.focus();
  click(button);
  expect(document.activeElement).toBe(byTestId("search-input"));
  press(byTestId("search-input"), "Escape");
  expect(document.activeElement).toBe(button);

  const said = () => byTestId("listen-btn").textContent;
  const states = [said()];
  click(byTestId("listen-btn"));
  states.push(said());
  act(() => useAudiobookPlaybackStore.setState({ isPlaying: true }));
  states.push(said());
  // The sentence that is heard stands out from the others.
  expect(byTestId("reader").dataset.playing).toBe("");
  act(() => useAudiobookPlaybackStore.setState({ isPlaying: false }));
  expect(states).toEqual(["Listen", "Paused", "Reading aloud"]);
});

test("one Escape closes all that was opened about the page's words", () => {
  act(() => {
    store().setSelectedWord("Wald", { x: 0, y: 0, w: 1, h: 1 });
    store().setSelectedText("Im Wald am See.");
    store().setPOSHighlight({ text: "Im Wald am See.", tokens: [], paragraphIndex: 0 });
    useInkStore.getState().select("m1");
    const fix = { bookId: "local_a", paragraphIdx: 9, text: "Im Wald", originalText: "Im Wald." };
    useParagraphFixStore.setState({ fix });
  });
  getSelection()?.selectAllChildren(document.querySelector(".reader-content")!);
  press(window, "Escape");
  expect(store()).toMatchObject({ selectedWord: null, selectedText: null, posHighlight: null });
  expect([useInkStore.getState().selectedId, useParagraphFixStore.getState().fix]).toEqual([null, null]);
  expect(getSelection()?.toString()).toBe("");
});

test("the header's buttons change the light, and the size of this book's text", async () => {
  const themes = [1, 2].map(() => {
    click(headerButton("reader-theme-toggle"));
    return store().theme;
  });
  expect(themes).toEqual(["dark", "light"]);
  const getBookSettings = async () => ({ prefs: {}, book: { title: "", language: "de" } });
  setRepositories({ preferences: { getBookSettings, putBookSettings: async () => {} } as never });
  await act(() => useBookPrefsStore.getState().load("local_a"));
  const sizes = ["increase", "decrease", "decrease"].map((way) => {
    click(headerButton(`font-slider-${way}`));
    return useBookPrefsStore.getState().prefs;
  });
  expect(sizes).toEqual([{ fontSize: 21 }, { fontSize: 20 }, { fontSize: 19 }]);
});

test("a click on a noted passage opens its note, unless it ends a selection", async () => {
  act(() => store().setReadingNotes([note]));
  const passage = document.querySelector<HTMLElement>("[data-note-text]")!;
  const opened = () => useReaderDialogs.getState().inputs.note;
  getSelection()?.selectAllChildren(passage);
  click(passage);
  expect(opened()).toBeUndefined();
  getSelection()?.removeAllRanges();
  click(passage);
  expect(opened()).toMatchObject({ text: "Wald", existingNote: note });
  await expect.poll(() => act(async () => document.querySelector("[data-testid=note-input]"))).not.toBeNull();
  const select = () =>
    act(() => {
      getSelection()?.selectAllChildren(passage);
      document.dispatchEvent(new Event("selectionchange"));
    });
  const text = () => byTestId<HTMLTextAreaElement>("note-input-textarea");
  type(text(), "begun");
  select();
  expect(text().value).toBe("begun");
  // While nothing is written, a double click is for the word, and closes the note.
  type(text(), "");
  select();
  expect(opened()).toBeUndefined();
  getSelection()?.removeAllRanges();
});

test("a click on a word explains it, unless it ends a selection", async () => {
  const word = document.querySelector<HTMLElement>('[data-word="Wald"]')!;
  click(word);
  expect(store()).toMatchObject({ selectedWord: "Wald", lookupPosition: { x: 0, y: 0, w: 0, h: 0, rawStart: 3 } });
  await expect.poll(() => act(async () => study.asked.join())).toContain("Im Wald am See.");
  getSelection()?.selectAllChildren(word);
  click(word);
  expect(store().selectedWord).toBeNull();
  getSelection()?.removeAllRanges();
  await settle();
});

test("where nobody explains a book's language its words and noted passages are only read", () => {
  act(() => {
    useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "ru" } }));
    store().setReadingNotes([note]);
  });
  for (const text of ['[data-word="See"]', "[data-note-text]"]) click(document.querySelector<HTMLElement>(text)!);
  expect([store().selectedWord, useReaderDialogs.getState().inputs.note]).toEqual([null, undefined]);
});

test("the word under a resting pointer isn't pointed at until the pointer moves", () => {
  const reader = byTestId("reader");
  const rests = () => reader.hasAttribute("data-pointer-rests");
  press(window, "ArrowRight");
  expect(rests()).toBe(true);
  pointer(reader, "pointermove", 1, 1);
  act(() => store().setToastMessage("Saved"));
  expect(rests()).toBe(false);
});

test("each turn is seen, and a book that is opened begins without the last one's turn, dialog and player", async () => {
  const turn = () => byTestId("reader-page").dataset.turn;
  const turns: (string | undefined)[] = [turn()];
  for (const key of ["PageDown", "PageDown", "PageUp"]) {
    press(window, key);
    await settle();
    turns.push(turn());
  }
  expect(turns).toEqual([undefined, "next", "next-b", "prev"]);
  const dialog = () => document.querySelector("[data-testid=bookmark-dialog]");
  click(headerButton("add-bookmark-btn"));
  await expect.poll(dialog).not.toBeNull();
  const player = () => document.querySelector("[data-testid=audio-dock]");
  click(byTestId("listen-btn"));
  expect(player()).not.toBeNull();
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
  act(() => store().setAnchorService(anchor));
  click(headerButton("reader-back-btn"));
  expect([shown.address, store().anchorService]).toEqual(["/", null]);
  act(() => shown.navigate("/read"));
  await settle();
  expect([turn(), dialog(), player()]).toEqual([undefined, null, null]);
});

test("a bookmark on the first words of a book is seen there, and taken away again", async () => {
  const anchor = new AnchorService({ bookId: "local_a", reader: {} as never, rawContent: "" });
  anchor.hydrate("Im Wald am See.", 0, 0);
  act(() => store().setAnchorService(anchor));
  click(headerButton("add-bookmark-btn"));
  await expect.poll(() => document.querySelector("[data-testid=bookmark-save-btn]")).not.toBeNull();
  click(byTestId("bookmark-save-btn"));
  await settle();
  const stored = () => study.memory.database.select("SELECT raw_start FROM hybrid_bookmarks WHERE deleted = 0", []);
  expect([headerButton("add-bookmark-btn").title, await stored()]).toEqual(["Remove bookmark", [{ raw_start: 0 }]]);
  // The bookmark is known again when the book is opened anew.
  const { bookmarks } = store();
  vi.spyOn(HybridBookmarksRepository, "listByBook").mockResolvedValueOnce({ bookmarks: [...bookmarks] });
  act(() => shown.navigate("/"));
  useReaderStore.setState({ bookmarks: [] });
  act(() => shown.navigate("/read"));
  await settle();
  click(headerButton("add-bookmark-btn"));
  await settle();
  expect([headerButton("add-bookmark-btn").title, await stored()]).toEqual(["Add bookmark", []]);
});

test("the browser's menu has no place on the page, but where something is written", () => {
  click(headerButton("search-btn"));
  const isKeptAway = (target: Element) =>
    !target.dispatchEvent(new Event("contextmenu", { bubbles: true, cancelable: true }));
  expect([byTestId("reader-page"), byTestId("search-input")].map(isKeptAway)).toEqual([true, false]);
});

test("what is opened takes the place of what was open, and the search of a second call lets another text be typed", async () => {
  const open = async (row: string) => {
    if (!document.querySelector(`[data-testid="${row}"]`)) click(headerButton("reader-menu-btn"));
    click(byTestId(row));
    await settle();
  };
  const shownPanels = () =>
    ["toc-panel", "notes-list-panel", "search-input", "bookmark-list", "empty-state"].filter((id) =>
      document.querySelector(`[data-testid="${id}"]`),
    );
  click(headerButton("search-btn"));
  expect(shownPanels()).toEqual(["search-input"]);
  await open("toc-btn");
  await expect.poll(shownPanels).toContain("toc-panel");
  click(headerButton("reader-menu-btn"));
  expect(shownPanels()).toEqual([]);
  await open("toc-btn");
  press(window, "f", { ctrlKey: true });
  expect(shownPanels()).toEqual(["search-input"]);
  type(byTestId<HTMLInputElement>("search-input"), "See");
  byTestId("reader-page").focus();
  press(window, "f", { ctrlKey: true });
  const { selectionStart, selectionEnd } = byTestId<HTMLInputElement>("search-input");
  expect([selectionStart, selectionEnd]).toEqual([0, 3]);
  // Of the header's menus there is one at a time.
  const menus = ["reader-menu-btn", "user-menu-btn"].map((button) => {
    click(document.querySelector<HTMLElement>(`:is([data-testid="${button}"], [data-instance="${button}"])`)!);
    return ["reader-menu-dropdown", "user-menu-dropdown"].map(
      (id) => document.querySelector(`[data-testid=${id}]`) !== null,
    );
  });
  expect(menus).toEqual([
    [true, false],
    [false, true],
  ]);
  await open("notes-btn");
  expect(store()).toMatchObject({ activePanel: "notes", searchOpen: false });
  click(headerButton("search-btn"));
  expect(store()).toMatchObject({ activePanel: "none", searchOpen: true });
});

test("a correction is stored and the pages follow, which a notice tells", async () => {
  act(() => store().setCurrentPage(openPage("Es war kalt. Es regnete.\n\nIm Wald  am See.")));
  const correct = async (selected: string) => {
    act(() => {
      getSelection()?.selectAllChildren(document.querySelector(selected)!);
      document.dispatchEvent(new Event("selectionchange"));
    });
    click(byTestId("fix-text-btn"));
    await settle();
    return byTestId<HTMLTextAreaElement>("paragraph-fix-textarea");
  };
  // Of several selected paragraphs, the first one is corrected.
  expect((await correct(".reader-content")).value).toBe("Es war kalt. Es regnete.");
  click(byTestId("paragraph-fix-close"));
  const field = await correct('[data-word="Wald"]');
  expect(field.value).toBe("Im Wald  am See.");
  const length = () => document.querySelector(".el-fix-diff")?.textContent;
  expect(length()).toBe("16 characters");
  click(byTestId("quick-fix-collapseSpaces"));
  expect([field.value, length()]).toEqual(["Im Wald am See.", "15 characters"]);
  const notice = () => document.querySelector(".el-fixed-notice");
  expect(notice()).toBeNull();
  click(byTestId("paragraph-fix-save"));
  await expect.poll(() => act(async () => notice())).not.toBeNull();
  expect(await loadParagraphOverrides("local_a")).toMatchObject([{ paragraphIdx: 1, text: "Im Wald am See." }]);
});

test("a paragraph is corrected in its place; Escape keeps what was typed, Cancel doesn't", async () => {
  const correct = async () => {
    act(() => {
      getSelection()?.selectAllChildren(document.querySelector('[data-word="Wald"]')!);
      document.dispatchEvent(new Event("selectionchange"));
    });
    click(byTestId("fix-text-btn"));
    expect(getSelection()?.toString()).toBe("");
    await settle();
    // The editor is scrolled to: it is higher than the paragraph, and may reach beyond the page.
    expect(scrolledTo.mock.contexts.at(-1)).toBe(byTestId("paragraph-fix"));
    return byTestId<HTMLTextAreaElement>("paragraph-fix-textarea");
  };
  const scrolledTo = vi.spyOn(Element.prototype, "scrollIntoView");
  const before = "Im Wald am See.";
  let field = await correct();
  for (const [text, where] of [
    ["Im Wald.", field],
    ["Am See.", window],
  ] as const) {
    type(field, text);
    press(where, "Escape");
    field = await correct();
    expect(field.value).toBe(text);
  }
  const fixes = ["Join hyphenated break", "Remove stray page number", "Straighten quotes", "Collapse double spaces"];
  expect(controlNames(byTestId("paragraph-fix"))).toEqual([
    ...["Cancel", "Fixing this paragraph", ...fixes],
    ...["Undo my edits", "Cancel", "Save paragraph"],
  ]);
  click(byTestId("quick-fix-undo"));
  expect(field.value).toBe(before);
  const saidOf = (...words: string[]) => {
    act(() => useReaderStore.setState({ markedWordsMap: new Map(words.map((word) => [word, {} as VocabularyEntry])) }));
    return byTestId("paragraph-fix").textContent?.match(/(\d+|One) marked words?/)?.[0];
  };
  expect([saidOf("wald", "see"), saidOf("see"), saidOf()]).toEqual(["2 marked words", "One marked word", undefined]);
  type(field, "Im See.");
  click(byTestId("paragraph-fix-cancel"));
  expect((await correct()).value).toBe(before);
  press(window, "ArrowRight");
  await drag(byTestId("reader-page"), [400, 300], [200, 300]);
  expect(pageNumber()).toBe(1);
  click(byTestId("paragraph-fix-close"));
});

test("the list of chapters gives way to the book when they are to be changed", async () => {
  enrichHere();
  const panel = () => document.querySelector("[data-testid=toc-panel]");
  const openContents = async () => {
    headerButton("reader-menu-btn").focus();
    click(headerButton("reader-menu-btn"));
    byTestId("toc-btn").focus();
    click(byTestId("toc-btn"));
    await expect.poll(() => act(async () => panel())).not.toBeNull();
  };
  await openContents();
  press(document.body, "Escape");
  expect([panel(), document.activeElement]).toEqual([null, headerButton("reader-menu-btn")]);
  // A book without chapters has two buttons for changing them.
  for (const button of ["[data-testid=toc-edit-btn]", "[data-testid=empty-state] button"]) {
    await openContents();
    click(document.querySelector<HTMLElement>(button)!);
    await expect.poll(() => act(async () => useTocEditStore.getState().editMode)).toBe(true);
    expect(panel()).toBeNull();
    act(() => useTocEditStore.getState().reset());
  }
  vi.unstubAllGlobals();
});

test("each button for a selected passage does with it what it says, and then it isn't selected any more", async () => {
  // What is asked of the model takes its time.
  study.model.Wald = () => new Promise(() => {});
  const box = vi.spyOn(Range.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 200, 60, 40));
  const text = "Der Wald schwieg. Im Wald am See.";
  act(() => store().setCurrentPage(openPage(text)));
  const pressed = async (button: string) => {
    act(() => {
      getSelection()?.selectAllChildren([...document.querySelectorAll('[data-word="Wald"]')].at(-1)!);
      document.dispatchEvent(new Event("selectionchange"));
    });
    click(byTestId(button));
    await settle();
    expect(getSelection()?.toString()).toBe("");
  };
  const select = () =>
    act(() => {
      getSelection()?.selectAllChildren(document.querySelector('[data-word="Wald"]')!);
      document.dispatchEvent(new Event("selectionchange"));
    });
  select();
  expect(controlNames(document.querySelector(".el-selection-mount"))).toEqual([
    "Analyse",
    "Grammatical coloring",
    "Note",
    "Fix text",
  ]);
  await pressed("analyze-btn");
  expect(store().selectedText).toBe("Im Wald am See.");
  await pressed("color-pos-btn");
  expect(store().posHighlight).toMatchObject({ text: "Im Wald am See." });
  await pressed("note-btn");
  const rawStart = text.lastIndexOf("Wald");
  const rawRange = { rawStart, rawEnd: rawStart + 4 };
  const position = { x: 130, y: 220 };
  expect(useReaderDialogs.getState().inputs.note).toMatchObject({ text: "Wald", rawRange, position });
  box.mockRestore();
});

test("while the chapters are being changed, a selected passage can become one, and nothing else", async () => {
  const select = () =>
    act(() => {
      getSelection()?.selectAllChildren(document.querySelector('[data-word="See"]')!);
      document.dispatchEvent(new Event("selectionchange"));
    });
  const isThere = (id: string) => document.querySelector(`[data-testid="${id}"]`) !== null;
  select();
  expect([isThere("note-btn"), isThere("toc-add-confirm")]).toEqual([true, false]);
  act(() => useTocEditStore.getState().enter([]));
  select();
  expect([isThere("note-btn"), isThere("toc-add-confirm")]).toEqual([false, true]);
  expect(document.querySelector(".el-selection-mount")?.textContent).toBe("“See”Make this a chapter");
  expect(controlNames(document.querySelector(".el-selection-mount"))).toEqual(["Make this a chapter", "Cancel"]);
  click(byTestId("toc-add-dismiss"));
  expect([isThere("toc-add-confirm"), useTocEditStore.getState().draft]).toEqual([false, []]);
  expect(getSelection()?.toString()).toBe("");
  select();
  click(byTestId("toc-add-confirm"));
  expect(useTocEditStore.getState().draft).toMatchObject([{ title: "See", rawStart: 11 }]);
  expect([isThere("toc-add-confirm"), getSelection()?.toString()]).toEqual([false, ""]);
});

test("the page is shown in its text size until it has new text, and its size is known before it is shown", () => {
  const fontSizes = () => ["reader", "reader-probe"].map((id) => byTestId(id).style.getPropertyValue("--el-font"));
  // Another text size means another number of pages.
  act(() => useReaderStore.setState({ totalPages: 9, cachedLayoutKey: { fontSize: 20 } as never }));
  expect(headerButton("page-indicator").textContent).toBe("1 / 9");
  act(() => useBookPrefsStore.setState({ prefs: { fontSize: 24 } }));
  expect([...fontSizes(), headerButton("page-indicator").textContent]).toEqual(["20px", "24px", "1 / —"]);
  // The language of the book also decides where lines are broken.
  const pages = [document.querySelector(".el-page-text"), byTestId("reader-probe")];
  expect(pages.map((page) => page?.getAttribute("lang"))).toEqual(["de", "de"]);
  const isShown = () => document.querySelector(".reader-content") !== null;
  act(() => useBookPrefsStore.setState({ status: "loading" }));
  expect(isShown()).toBe(false);
  act(() => useBookPrefsStore.setState({ status: "ready" }));
  // A page that a correction has left empty still counts as shown.
  act(() => useReaderStore.setState({ classifiedParagraphs: [] }));
  expect(isShown()).toBe(true);
});

test("a book has the paper that was chosen for it, by day and by night", () => {
  const prefs = { readerTexture: "linen", readerBgColorLight: "#fff8e7", readerBgColorDark: "#101010" };
  act(() => useBookPrefsStore.setState({ prefs }));
  const papers = (["light", "dark", "light"] as const).map((theme) => {
    act(() => store().setTheme(theme));
    const { dataset, style } = byTestId("reader");
    return [dataset.tex, style.getPropertyValue("--paper-reader-tint")];
  });
  expect(papers).toEqual([
    ["linen", "#fff8e7"],
    ["linen", "#101010"],
    ["linen", "#fff8e7"],
  ]);
});

test("the text of the page stays until a new layout has found the reader's place", () => {
  const { sentences } = openPage("Es war Nacht. Im Wald schwieg alles.");
  act(() => store().setCurrentPage(buildPage(2, sentences.slice(1), 20)));
  const text = document.querySelector(".reader-content")!;
  const before = text.innerHTML;
  act(() => useReaderStore.setState({ currentPage: null }));
  expect([text.textContent, text.innerHTML]).toEqual(["Im Wald schwieg alles.", before]);
});

test("a narrow window has a text size and a way to turn pages of its own", async () => {
  const look = () => [
    byTestId("reader").style.getPropertyValue("--el-font"),
    byTestId("reader-page").dataset.turnEffect,
  ];
  act(() => {
    useReaderStore.setState({ paragraphsFontSize: null });
    useBookPrefsStore.setState({ prefs: { pageTurn: { m: "fade", s: "none" } } });
  });
  expect(look()).toEqual(["20px", "fade"]);
  const restoreWidth = setWindowWidth(640);
  expect(look()).toEqual(["17px", "none"]);
  restoreWidth();
});

test("a paragraph of which a correction has left nothing is brought back from the margin", async () => {
  const { sentences } = openPage("Es war kalt.\n\nEs regnete.\n\nIm Wald am See.");
  await upsertParagraphOverride("local_a", 1, "", "Es regnete.");
  const corrected = sentences.map((it) => (it.paragraphIdx === 1 ? { ...it, displayText: "" } : it));
  act(() => store().setCurrentPage(buildPage(1, corrected, 20)));
  expect(document.querySelectorAll("[data-instance=undo-fix-btn]")).toHaveLength(1);
  click(headerButton("undo-fix-btn"));
  await expect.poll(() => act(() => loadParagraphOverrides("local_a"))).toEqual([]);
});

test("whoever waits for the pages sees how many are made, as soon as that is known", () => {
  const percent = () => document.querySelector<HTMLElement>("[data-testid=pagination-progress]")?.dataset.percent;
  act(() => useReaderStore.setState({ paginationState: "building", currentPage: null, classifiedParagraphs: [] }));
  expect(document.querySelector(".pagination-progress")).toBeNull();
  act(() => store().setCompileProgress({ percent: 40 } as never));
  expect(percent()).toBe("40");
});

test("pages that couldn't be made are made when their reader asks again", () => {
  const requestRepagination = vi.fn(async () => {});
  act(() =>
    useReaderStore.setState({
      requestRepagination,
      paginationState: "failed",
      currentPage: null,
      classifiedParagraphs: [],
    }),
  );
  expect(byTestId("reader-page").textContent).toContain("Couldn't load this page.Retry");
  click(byTestId("reader-layout-retry"));
  expect(requestRepagination).toHaveBeenCalledOnce();
});

// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { InkMark, InkMarkBody } from "#core/data/backend/records/ink.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useParagraphFixStore } from "#core/reader/fix/useParagraphFixStore.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { setInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { installStudy } from "#core/study/testing/installStudy.ts";
import { displayOffsetOfPoint } from "#core/text/pages/pageGeometry.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import { byTestId, click, observeSizes, pointer, press, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { InkBarMount, InkUndoMount } from "../ink/InkTools.tsx";
import { LoadInk } from "../ink/LoadInk.ts";
import { RecallAnswerMount } from "../recall/RecallAnswerMount.tsx";
import { InkLayer } from "./InkLayer.tsx";
import { ReaderPageParagraphs } from "./ReaderPageParagraphs.tsx";

const TEXT = "Am See, im Wald, am See.";
/** The whole page is one line, on which each character is as wide. */
const WIDTH = 10;
const HEIGHT = 20;
const xOf = (word: string) => TEXT.indexOf(word) * WIDTH;

const put = vi.fn(async (id: string, body: InkMarkBody) => ({ mark: { id, ...body } as InkMark }));
const deleteById = vi.fn(async () => {});
const marked = () => useInkStore.getState().marks.map(({ exact }) => exact);
const markOf = (exact: string, rawStart = TEXT.indexOf(exact)) =>
  ({
    id: `${exact} ${rawStart}`,
    bookId: "local_a",
    kind: "circle",
    exact,
    rawStart,
    rawEnd: rawStart + exact.length,
    pad: null,
  }) as InkMark;

Object.defineProperty(HTMLElement.prototype, "offsetParent", {
  get(this: HTMLElement) {
    return this.parentElement;
  },
});

beforeEach(() => {
  vi.spyOn(Range.prototype, "getClientRects").mockImplementation(function (this: Range) {
    const root = document.querySelector(".reader-content")!;
    const from = displayOffsetOfPoint(root, this.startContainer, this.startOffset);
    const to = displayOffsetOfPoint(root, this.endContainer, this.endOffset);
    return [new DOMRect(from * WIDTH, 0, (to - from) * WIDTH, HEIGHT)] as unknown as DOMRectList;
  });
  setRepositories({ ink: { put, deleteById } as never });
  useReadingPrefsStore.setState({ status: "ready" });
  useBookPrefsStore.setState({ status: "ready" });
  const page = openPage(TEXT);
  useReaderStore.getState().setCurrentPage(page);
});

afterEach(() => {
  vi.restoreAllMocks();
  setInteractionMode("reading", "test");
  useInkStore.setState(useInkStore.getInitialState());
  useRecallStore.setState(useRecallStore.getInitialState());
});

const showPage = (address?: string) =>
  showScreen(
    <div>
      <ReaderPageParagraphs />
      <InkLayer />
      <InkBarMount />
      <InkUndoMount />
      <RecallAnswerMount />
    </div>,
    address,
  );

test("a stroke marks the words that it was drawn under, unless the page was turned meanwhile", async () => {
  setInteractionMode("ink", "test");
  // The page is a part of the window.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(30, 10, 500, 300));
  await showPage();
  const layer = byTestId("ink-layer");
  const draw = (word: string, onTheWay = () => {}) => {
    const [left, right] = [xOf(word), xOf(word) + word.length * WIDTH];
    pointer(layer, "pointerdown", left, HEIGHT, { isPrimary: true });
    // A hand that rests on the screen draws nothing, and the pen may leave the page.
    for (const kind of ["pointerdown", "pointermove", "pointerup"]) {
      pointer(layer, kind, 0, 300, { isPrimary: false, pointerId: 2 });
    }
    act(onTheWay);
    // A pen is faster than the screen.
    const coalescedEvents = [(left + right) / 2, right].map(
      (clientX) => new PointerEvent("pointermove", { clientX, clientY: HEIGHT }),
    );
    pointer(document.body, "pointermove", right, HEIGHT, { isPrimary: true, coalescedEvents });
    pointer(layer, "pointerup", 0, 300, { isPrimary: false, pointerId: 2 });
    const line = document.querySelector(".ink-live path")?.getAttribute("d");
    pointer(document.body, "pointerup", right, HEIGHT, { isPrimary: true });
    return line;
  };
  // The line is seen while it is drawn, and then gives way to the mark.
  expect(draw("Wald")).toBe("M80.0 10.0 L100.0 10.0 L120.0 10.0");
  expect(document.querySelector(".ink-live path")?.getAttribute("d")).toBe("");
  await settle();
  expect(marked()).toEqual(["Wald"]);
  draw("See", () => {
    const { currentPage, setCurrentPage } = useReaderStore.getState();
    setCurrentPage({ ...currentPage!, pageNumber: 2 });
  });
  await settle();
  expect(marked()).toEqual(["Wald"]);
  // A paragraph that is being corrected isn't drawn on.
  const fix = { bookId: "local_a", paragraphIdx: 0, text: TEXT, originalText: TEXT };
  act(() => useParagraphFixStore.setState({ fix }));
  expect([layer.dataset.holding, document.querySelector(".ink-live")]).toEqual([undefined, null]);
  act(() => useParagraphFixStore.setState({ fix: null }));
  expect(layer.dataset.holding).toBe("");
});

test("the marks of a book are there when it is opened", async () => {
  const listByBook = vi.fn(async (_bookId: string) => ({ marks: [markOf("Wald")] }));
  setRepositories({ ink: { listByBook } as never });
  await showScreen(<LoadInk />);
  expect([listByBook.mock.calls, marked()]).toEqual([[["local_a"]], ["Wald"]]);
});

test("the ends of a mark are moved by keys and by hand, until the page is turned", async () => {
  useInkStore.setState({ marks: [markOf("Wald")] });
  await showPage();
  click(byTestId("ink-mark-hit"));
  press(window, "ArrowRight", { altKey: true, ctrlKey: true });
  // The browser would go back to the page before.
  const key = new KeyboardEvent("keydown", { key: "ArrowLeft", altKey: true, shiftKey: true, cancelable: true });
  act(() => void window.dispatchEvent(key));
  await settle();
  expect([marked(), key.defaultPrevented]).toEqual([["im Wald"], true]);

  const drag = (to: string, end: "pointerup" | "pointercancel") => {
    pointer(byTestId("ink-handle-end"), "pointerdown", xOf(","), 5);
    pointer(window, "pointermove", TEXT.lastIndexOf(to) * WIDTH + 1, 5);
    const seen = byTestId("ink-mark-loop").style.cssText;
    pointer(window, end, 0, 0);
    return seen;
  };
  const before = byTestId("ink-mark-loop").style.cssText;
  // While a handle is dragged, the mark is shown with its new end.
  expect(drag("am", "pointercancel")).not.toBe(before);
  expect(byTestId("ink-mark-loop").style.cssText).toBe(before);
  await settle();
  expect(marked()).toEqual(["im Wald"]);
  for (const _drag of [1, 2]) {
    put.mockClear();
    drag("am", "pointerup");
    await settle();
    expect(marked()).toEqual(["im Wald, am"]);
  }
  // A handle that was put back to its place saves nothing.
  expect(put).not.toHaveBeenCalled();

  // A new layout looks for the reader's place meanwhile.
  const { currentPage, setCurrentPage } = useReaderStore.getState();
  act(() => setCurrentPage(null));
  expect(byTestId("ink-mark-hit")).toBeTruthy();
  act(() => setCurrentPage(currentPage));
  const [mark] = useInkStore.getState().marks;
  act(() => useInkStore.setState({ marks: [{ ...mark!, rawEnd: TEXT.length + 50 }] }));
  // In another text size, the marked words can be on another page.
  const relaidPage = { ...currentPage!, layoutFontSize: 99 };
  act(() => setCurrentPage({ ...relaidPage, pageNumber: 3 }));
  expect(useInkStore.getState().selectedId).not.toBeNull();
  act(() => setCurrentPage({ ...relaidPage, pageNumber: 2 }));
  expect(useInkStore.getState().selectedId).toBeNull();
  // The mark is also deselected when it isn't on the page any more.
  act(() => useInkStore.getState().select(mark!.id));
  act(() => setCurrentPage({ ...relaidPage, pageNumber: 2, layoutFontSize: 50, rawStart: 900, rawEnd: 999 }));
  expect(useInkStore.getState().selectedId).toBeNull();
});

test("of a mark that goes on overleaf only its start is moved here", async () => {
  const rawEnd = TEXT.length + 50;
  useInkStore.setState({ marks: [{ ...markOf("am See."), rawEnd }] });
  await showPage();
  click(byTestId("ink-mark-hit"));
  expect(document.querySelector("[data-testid=ink-handle-end]")).toBeNull();
  const range = () => useInkStore.getState().marks.map((mark) => [TEXT.slice(mark.rawStart), mark.rawEnd]);
  put.mockClear();
  press(window, "ArrowLeft", { altKey: true });
  await settle();
  expect(put).not.toHaveBeenCalled();
  press(window, "ArrowRight", { altKey: true, shiftKey: true });
  await settle();
  expect(range()).toEqual([["See.", rawEnd]]);
  pointer(byTestId("ink-handle-start"), "pointerdown", TEXT.lastIndexOf("See") * WIDTH, 5);
  pointer(window, "pointermove", xOf("Wald") + 1, 5);
  pointer(window, "pointerup", 0, 0);
  await settle();
  expect(range()).toEqual([["Wald, am See.", rawEnd]]);
});

test("a tap on a mark is about the word below it, one on a handle makes it longer, one elsewhere lets go", async () => {
  const other = { ...markOf("Am"), kind: "underline" as const };
  useInkStore.setState({ marks: [markOf("im Wald"), other] });
  await showPage();
  click(document.querySelectorAll<HTMLElement>("[data-testid=ink-mark-hit]")[1]!);
  const edited = document.querySelectorAll("[data-testid=ink-mark-bar]");
  expect(Array.from(edited, (bar) => bar.closest<HTMLElement>("[data-mark]")?.dataset.mark)).toEqual(["underline"]);
  act(() => useInkStore.setState({ marks: [markOf("im Wald")] }));
  const tapMark = (word: string) => {
    const at = { clientX: xOf(word) + 1, clientY: 5, bubbles: true };
    act(() => void byTestId("ink-mark-hit").dispatchEvent(new MouseEvent("click", at)));
  };
  const selected = () => useInkStore.getState().selectedId !== null;
  const { currentPage, setCurrentPage } = useReaderStore.getState();
  act(() => setCurrentPage({ ...currentPage!, pageNumber: 2 }));
  for (const word of ["im", "Wald"]) {
    tapMark(word);
    expect(byTestId("ink-mark-pick").style.getPropertyValue("--ink-x")).toBe(`${xOf(word)}px`);
  }
  pointer(byTestId("ink-handle-end"), "pointerdown", xOf(","), 5);
  pointer(window, "pointerup", xOf(","), 5);
  await settle();
  expect([marked(), selected()]).toEqual([["im Wald,"], true]);
  click(byTestId("ink-lookup"));
  expect([useReaderStore.getState().selectedWord, selected()]).toEqual(["Wald", false]);
  // The word that was tapped may not belong to the mark any more.
  tapMark("Wald");
  for (const _word of [",", "Wald"]) {
    press(window, "ArrowLeft", { altKey: true });
    await settle();
  }
  click(byTestId("ink-lookup"));
  expect([marked(), useReaderStore.getState().selectedWord]).toEqual([["im"], "im"]);
  tapMark("im");
  pointer(document.querySelector(".reader-content")!, "pointerdown", 0, 0);
  expect(selected()).toBe(false);
});

test("a stroke may begin on the bar of the selected mark, which a press on it leaves alone", async () => {
  useInkStore.setState({ marks: [markOf("Wald")] });
  setInteractionMode("ink", "test");
  await showPage();
  act(() => useInkStore.getState().select(markOf("Wald").id));
  const drawFromBar = async (to: number) => {
    pointer(byTestId("ink-note"), "pointerdown", xOf("See"), HEIGHT / 2, { isPrimary: true });
    pointer(byTestId("ink-note"), "pointermove", to, HEIGHT / 2, { isPrimary: true });
    pointer(byTestId("ink-note"), "pointerup", to, HEIGHT / 2, { isPrimary: true });
    await settle();
    return marked();
  };
  expect(await drawFromBar(xOf("See") + 1)).toEqual(["Wald"]);
  expect(await drawFromBar(xOf("See") + 30)).toEqual(["Wald", "See"]);
});

test("a line that joins words stays where it was drawn, whatever the keys", async () => {
  useInkStore.setState({ marks: [{ ...markOf("Wald"), kind: "link" }] });
  await showPage();
  click(byTestId("ink-mark-hit"));
  press(window, "ArrowRight", { altKey: true });
  await settle();
  expect(marked()).toEqual(["Wald"]);
});

test("a mark in a language that nobody explains is coloured and removed, and that is all", async () => {
  useInkStore.setState({ marks: [markOf("Wald")] });
  await showPage();
  click(byTestId("ink-mark-hit"));
  const actions = () =>
    ["ink-mark-color-1", "ink-note", "ink-lookup", "ink-delete"].filter((id) =>
      document.querySelector(`[data-testid=${id}]`),
    );
  expect(actions()).toHaveLength(4);
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "ko" } })));
  expect(actions()).toEqual(["ink-mark-color-1", "ink-delete"]);
});

test("the pen selects what it taps, draws in the colour of its tool, and leaves broken strokes alone", async () => {
  useInkStore.setState({ marks: [markOf("im Wald")] });
  setInteractionMode("ink", "test");
  await showPage();
  const stroke = (from: number, to: number, end = "pointerup", button = 0) => {
    for (const [kind, x] of Object.entries({ pointerdown: from, pointermove: to, [end]: to })) {
      pointer(byTestId("ink-layer"), kind, x, HEIGHT / 2, { isPrimary: true, button });
    }
  };
  const selected = () => useInkStore.getState().selectedId;
  stroke(xOf("Wald") + 5, xOf("Wald") + 5);
  expect(selected()).toBe(markOf("im Wald").id);
  expect(byTestId("ink-mark-pick").style.getPropertyValue("--ink-x")).toBe(`${xOf("Wald")}px`);
  stroke(0, 0);
  expect(selected()).toBeNull();
  const colour = () =>
    document.querySelector("[data-testid^=ink-bar-color][aria-pressed=true]")?.getAttribute("aria-label");
  const colourOfPen = colour();
  click(byTestId("ink-tool-highlighter"));
  expect(colour()).not.toBe(colourOfPen);
  const see = [xOf("See"), xOf("See") + 30] as const;
  stroke(...see, "pointercancel");
  stroke(...see, "pointerup", 2);
  expect(marked()).toEqual(["im Wald"]);
  stroke(...see);
  await settle();
  const { ink } = useReadingPrefsStore.getState().prefs;
  expect(useInkStore.getState().marks[1]).toMatchObject({ exact: "See", color: ink.highlighter });
  expect(ink.highlighter).not.toBe(ink.pen);
  click(byTestId("ink-bar-color-1"));
  expect(useReadingPrefsStore.getState().prefs.ink).toMatchObject({ highlighter: ink.palette[1], pen: ink.pen });
  // In a small window a note by hand has the bar's place.
  const restoreWidth = setWindowWidth(640);
  const isBarShown = () => document.querySelector("[data-testid=ink-bar]") !== null;
  const { openPad, closePad } = useInkStore.getState();
  const shown = [() => openPad("m", new DOMRect() as never), closePad].map((change) => {
    act(change);
    return isBarShown();
  });
  expect(shown).toEqual([false, true]);
  restoreWidth();
  click(byTestId("ink-bar-done"));
  expect(isBarShown()).toBe(false);
});

test("marks stay on their words when the lines move", async () => {
  const lines = { top: 0 };
  vi.spyOn(Range.prototype, "getClientRects").mockImplementation(
    () => [new DOMRect(0, lines.top, 40, HEIGHT)] as unknown as DOMRectList,
  );
  const moveLines = observeSizes();
  const fonts = new EventTarget();
  Object.defineProperty(document, "fonts", { value: fonts, configurable: true });
  useInkStore.setState({ marks: [markOf("Wald")] });
  // The marks of a book may come before its page.
  const { currentPage, setCurrentPage } = useReaderStore.getState();
  setCurrentPage(null);
  await showPage();
  act(() => setCurrentPage(currentPage));
  const top = () => byTestId("ink-mark-hit").style.getPropertyValue("--ink-y");
  expect(top()).toBe("0px");
  lines.top = 70;
  moveLines();
  expect(top()).toBe("70px");
  // A font that comes late may leave the text as high as it was.
  lines.top = 80;
  act(() => void fonts.dispatchEvent(new Event("loadingdone")));
  expect(top()).toBe("80px");
  // The next page may have the same mark elsewhere.
  lines.top = 90;
  act(() => setCurrentPage({ ...currentPage! }));
  expect(top()).toBe("90px");
  // There is another text while a paragraph is being corrected.
  const fix = { bookId: "local_a", paragraphIdx: 0, text: TEXT, originalText: TEXT };
  const isShown = [fix, null].map((next) => {
    act(() => useParagraphFixStore.setState({ fix: next }));
    return document.querySelector("[data-testid=ink-mark-hit]") !== null;
  });
  expect(isShown).toEqual([false, true]);
  vi.unstubAllGlobals();
});

test("what was written beside a mark opens from its badge and from its bar", async () => {
  const pad = { v: 1 as const, strokes: [{ pts: [1, 1, 2, 2] }] };
  useInkStore.setState({ marks: [{ ...markOf("Wald"), pad }, markOf("Am")] });
  // The page is a part of the window, and the mark goes on in the next line.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(30, 40, 500, 300));
  const lines = [new DOMRect(110, 0, 20, HEIGHT), new DOMRect(0, 30, 20, HEIGHT)];
  vi.mocked(Range.prototype.getClientRects).mockReturnValue(lines as unknown as DOMRectList);
  await showPage();
  expect(document.querySelectorAll("[data-testid=ink-mark-badge]")).toHaveLength(1);
  const opened = () => useInkStore.getState().padId;
  click(byTestId("ink-mark-badge"));
  expect(opened()).toBe(markOf("Wald").id);
  expect(useInkStore.getState().padAnchor).toEqual({ x: 0, y: 30, w: 20, h: HEIGHT });
  // An open pad has no badge beside it that would open it.
  const isOffered = () => document.querySelector("[data-testid=ink-mark-badge]") !== null;
  expect(isOffered()).toBe(false);
  act(() => useInkStore.getState().closePad());
  expect(isOffered()).toBe(true);
  // The layer is as high as the text, also for the first mark.
  const height = () => byTestId("ink-layer").style.getPropertyValue("--ink-layer-h");
  expect(height()).toBe("300px");
  const { marks } = useInkStore.getState();
  act(() => {
    useInkStore.setState({ marks: [] });
    setInteractionMode("ink", "test");
  });
  expect(height()).toBe("300px");
  act(() => {
    useInkStore.setState({ marks });
    setInteractionMode("reading", "test");
  });
  click(byTestId("ink-mark-hit"));
  click(byTestId("ink-note"));
  expect(opened()).toBe(markOf("Wald").id);
});

test("a change of ink that can't be saved is taken back, and told", async () => {
  useInkStore.setState({ marks: [markOf("Wald")] });
  await showPage();
  const attempt = async (button: string) => {
    useReaderStore.getState().setToastMessage(null);
    click(byTestId(button));
    await settle();
    return [marked(), useReaderStore.getState().toastMessage !== null];
  };
  click(byTestId("ink-mark-hit"));
  const colours = useReadingPrefsStore.getState().prefs.ink.palette;
  expect(controlNames(byTestId("ink-mark-bar"))).toEqual([...colours, "Note", "Look up", "Delete"]);
  put.mockRejectedValueOnce(new Error("disk full"));
  expect(await attempt("ink-mark-color-1")).toEqual([["Wald"], true]);
  expect(await attempt("ink-mark-color-1")).toEqual([["Wald"], false]);
  expect(useInkStore.getState().marks[0]?.color).toBe(useReadingPrefsStore.getState().prefs.ink.palette[1]);
  deleteById.mockRejectedValueOnce(new Error("disk full"));
  expect(await attempt("ink-delete")).toEqual([["Wald"], true]);
  click(byTestId("ink-mark-hit"));
  expect(await attempt("ink-delete")).toEqual([[], false]);
  expect(byTestId("ink-undo").parentElement?.textContent).toBe("Mark deletedUndo");
  put.mockRejectedValueOnce(new Error("disk full"));
  expect(await attempt("ink-undo")).toEqual([[], true]);

  act(() => setInteractionMode("ink", "test"));
  useReaderStore.getState().setToastMessage(null);
  put.mockRejectedValueOnce(new Error("disk full"));
  for (const [kind, x] of [
    ["pointerdown", xOf("Wald")],
    ["pointermove", xOf("Wald") + 40],
    ["pointerup", xOf("Wald") + 40],
  ] as const) {
    pointer(byTestId("ink-layer"), kind, x, HEIGHT, { isPrimary: true });
  }
  expect(marked()).toEqual(["Wald"]);
  await settle();
  expect([marked(), useReaderStore.getState().toastMessage !== null]).toEqual([[], true]);
});

test("a word that is looked up from its mark, or written from memory, is explained by its sentence", async () => {
  const study = await installStudy();
  useReaderStore.getState().setCurrentPage(openPage("Es war kalt. Dort rief ein Uhu. Niemand kam."));
  useInkStore.setState({ marks: [markOf("Uhu", "Es war kalt. Dort rief ein ".length)] });
  await showPage();
  click(byTestId("ink-mark-hit"));
  click(byTestId("ink-lookup"));
  const asked = async () => {
    await expect.poll(() => act(async () => study.asked.length)).toBeGreaterThan(0);
    return study.asked
      .splice(0)
      .join()
      .match(/Es war kalt|Dort rief ein Uhu|Niemand kam/g);
  };
  expect(await asked()).toEqual(["Dort rief ein Uhu"]);
  act(() => useRecallStore.getState().begin("local_a"));
  click(byTestId("ink-mark-cover"));
  type(byTestId<HTMLInputElement>("recall-answer-input"), "Huhn");
  click(byTestId("recall-answer-save"));
  expect(await asked()).toEqual(["Dort rief ein Uhu"]);
  await settle();
  study.memory.close();
});

test("recall covers marks and due words, gives none of them away, and looks at the one that was answered", async () => {
  const entry = (word: string, nextReviewAt: string) =>
    ({
      id: word,
      bookId: "local_a",
      word,
      baseForm: word,
      forms: [],
      language: "de",
      nextReviewAt,
    }) as Partial<VocabularyEntry>;
  const entries = [entry("See", "2020-01-01T00:00:00Z"), entry("im", "2999-01-01T00:00:00Z")] as VocabularyEntry[];
  useReaderStore.getState().setVocabularyEntries(entries);
  // The page isn't the first one of the book.
  const { sentences } = openPage(`Es war kalt. ${TEXT}`);
  useReaderStore.getState().setCurrentPage(buildPage(2, sentences.slice(1), 20));
  const pad = { v: 1 as const, strokes: [{ pts: [1, 1, 2, 2] }] };
  useInkStore.setState({ marks: [{ ...markOf("Wald", "Es war kalt. ".length + TEXT.indexOf("Wald")), pad }] });
  useRecallStore.getState().begin("local_a");
  // The page is a part of the window.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(30, 0, 500, 300));
  await showPage();
  const isNoteShown = () => document.querySelector("[data-testid=ink-mark-badge]") !== null;
  const covers = () => [...document.querySelectorAll<HTMLElement>('[data-testid="ink-mark-cover"]')];
  expect(covers().map(({ dataset }) => dataset.mark)).toEqual(["circle", "vocab", "vocab"]);
  expect(controlNames(document.querySelector("[data-testid=ink-mark]"))).toEqual([
    "Write the word: Am …, im ___, am ….",
    "Show this word: Am …, im ___, am ….",
    "Edit this mark",
  ]);
  const unheard = Array.from(document.querySelectorAll("[data-word][aria-hidden=true]"), (word) => word.textContent);
  expect(unheard).toEqual(["See", "Wald", "See"]);
  // A covered word can be looked at, and covered again, with what was written beside it.
  const shownAfterLook = [1, 2].map(() => {
    click(byTestId("ink-mark-eye"));
    return [covers().length, byTestId<HTMLButtonElement>("ink-mark-hit").disabled, isNoteShown()];
  });
  expect(shownAfterLook).toEqual([
    [2, false, true],
    [3, true, false],
  ]);

  const context = () => byTestId("recall-answer-context").textContent;
  click(byTestId("ink-mark-eye"));
  click(covers()[1]!);
  expect(context()).toBe("Am …, im Wald, am .");
  click(byTestId("recall-answer-cancel"));
  click(byTestId("ink-mark-eye"));
  click(covers()[2]!);
  expect(context()).toBe("Am …, im …, am .");
  type(byTestId<HTMLInputElement>("recall-answer-input"), "Sea");
  click(byTestId("recall-answer-save"));
  expect(useReaderStore.getState().lookupPosition).toMatchObject({ x: TEXT.lastIndexOf("See") * WIDTH });
  await settle();
  // When the word can't be explained, the reader is still told what they wrote.
  expect(useReaderStore.getState().toastMessage).toBe("You wrote · Sea · 1 off");
  expect(useRecallStore.getState().looking).toEqual({ word: "See", mine: "Sea" });
  expect(covers().map(({ dataset }) => dataset.mark)).toEqual(["circle"]);
  const { check, coverAgain } = useRecallStore.getState();
  useReaderStore.getState().setToastMessage(null);
  act(check);
  await settle();
  expect([covers(), document.querySelector("[data-testid=ink-mark-eye]")]).toEqual([[], null]);
  // The first answer is looked at without being asked for.
  expect(useReaderStore.getState().toastMessage).toContain("Sea");
  useReaderStore.getState().setToastMessage(null);
  click(byTestId("ink-mark-look"));
  await settle();
  expect(useReaderStore.getState().toastMessage).toContain("Sea");
  act(coverAgain);
  expect(covers()).not.toEqual([]);

  // Whoever covers an answer and writes another one looks at that, too.
  for (const mine of ["Wold", "Welt"]) {
    click(covers()[0]!);
    type(byTestId<HTMLInputElement>("recall-answer-input"), mine);
    click(byTestId("recall-answer-save"));
    await settle();
    expect(useReaderStore.getState().toastMessage).toContain(mine);
    // A tap on the word shows the answer once more, and doesn't select the mark.
    expect(byTestId<HTMLButtonElement>("ink-mark-hit").disabled).toBe(true);
    click(byTestId("ink-mark-eye"));
    expect(covers()[0]?.textContent).toBe(mine);
  }

  // Words are covered in a book without any mark, too.
  const { marks } = useInkStore.getState();
  act(() => useInkStore.setState({ marks: [] }));
  expect(covers().map(({ dataset }) => dataset.mark)).toEqual(["vocab", "vocab"]);
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, id: "local_b" } })));
  expect(covers()).toEqual([]);
  act(() => useInkStore.setState({ marks }));
  expect(covers()).toEqual([]);
});

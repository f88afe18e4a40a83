// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type FontEntry, setFontLookup } from "#core/base/registry/fontLookup.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { render } from "#design/testing/render.ts";
import { useBookPrefsStore } from "../preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "../useReaderStore.ts";
import type { LayoutOptions } from "./loadPaginationForBook.ts";
import { usePaginationCache } from "./usePaginationCache.ts";

const layouts: string[] = [];
let isLaidOut = Promise.resolve();
vi.mock("./loadPaginationForBook.ts", () => ({
  async loadPaginationForBook({ layoutKey, fromScratch }: LayoutOptions) {
    const { book } = useReaderStore.getState();
    layouts.push(`${book?.id} ${layoutKey.pageWidth}${fromScratch ? " from scratch" : ""}`);
    await isLaidOut;
  },
  endLayout: () => layouts.push("the end"),
}));

const pageElement = document.createElement("div");
function Reader({ width, height = 800 }: { width: number; height?: number }) {
  usePaginationCache(width, height, pageElement);
  return null;
}

const open = (id: string) =>
  useReaderStore.getState().setBook({ id, contentHash: id, content: "", language: "de" } as Book);
const findPlace = () => useReaderStore.setState({ serverAnchorText: null, serverRawStart: null });
/** The layouts that were made since this was last called. */
const laidOut = () => layouts.splice(0);

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "info").mockReturnValue();
  setFontLookup({
    findFont: (id) => (id ? ({ primaryFamily: id } as FontEntry) : null),
    composeFontStack: () => "serif",
    fontsForSubsets: () => [],
    defaultFontId: "",
  });
});
afterEach(() => vi.useRealTimers());

test("a book is laid out at once, as soon as its place and its text size are known, and then for the last size only", async () => {
  open("Anna");
  const { rerender } = render(<Reader width={0} />);
  act(() => useReadingPrefsStore.setState({ status: "ready" }));
  act(() => useBookPrefsStore.setState({ status: "ready" }));
  expect(laidOut()).toEqual([]);
  act(findPlace);
  // Without a size of the page, nothing can be laid out.
  expect(laidOut()).toEqual([]);
  rerender(<Reader width={600} />);
  expect(laidOut()).toEqual(["Anna 600"]);
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual([]);
  // A word can be looked up as soon as there is a page.
  expect(useReaderStore.getState().repaginating).toBe(false);

  for (const width of [610, 620, 630]) rerender(<Reader width={width} />);
  expect(laidOut()).toEqual([]);
  expect(useReaderStore.getState().repaginating).toBe(true);
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual(["Anna 630"]);

  rerender(<Reader width={630} height={700} />);
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual(["Anna 630"]);
  // A changed text of the book is laid out anew, too.
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book, contentHash: "new" } as Book })));
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual(["Anna 630"]);

  // A corrected text gets its new pages at once, and the layout that was planned is dropped.
  rerender(<Reader width={640} />);
  isLaidOut = new Promise(() => {});
  const goOn = vi.fn();
  await act(async () => void useReaderStore.getState().requestRepagination?.().then(goOn));
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  expect([laidOut(), goOn.mock.calls.length]).toEqual([["Anna 640 from scratch"], 0]);
  // Whoever asked for new pages doesn't wait for ever.
  await act(() => vi.runAllTimersAsync());
  expect(goOn).toHaveBeenCalled();

  act(() => useBookPrefsStore.setState({ status: "loading" }));
  act(() => {
    open("Berta");
    findPlace();
  });
  expect(laidOut()).toEqual([]);
  // If the book's own settings can't be read, it is laid out without them.
  act(() => useBookPrefsStore.setState({ status: "error" }));
  expect(laidOut()).toEqual(["Berta 640"]);
  act(() => useBookPrefsStore.setState({ prefs: { fontSize: 23 } }));
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual(["Berta 640"]);
  // Another font needs a new layout, too.
  act(() => useBookPrefsStore.setState({ prefs: { fontSize: 23, fontPerLanguage: { de: "garamond" } } }));
  await act(() => vi.runAllTimersAsync());
  expect(laidOut()).toEqual(["Berta 640"]);
  rerender(null);
  expect(laidOut()).toEqual(["the end"]);
  // Without a page on screen nobody can ask for a new layout.
  expect(useReaderStore.getState().requestRepagination).toBeNull();
});

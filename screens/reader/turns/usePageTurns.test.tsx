// @vitest-environment happy-dom
import { act, useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, render } from "#design/testing/render.ts";
import type { Point } from "./flipBook.ts";
import { turnToNextPage, turnToPrevPage } from "./turnPage.ts";
import { usePageTurns } from "./usePageTurns.ts";
import { useReaderTurnStore } from "./useReaderTurnStore.ts";

const PAGE_WIDTH = 400;

/** What the curl does with its copies of the pages. They lie flat as soon as they are let go. */
const curl = {
  pages: [] as string[],
  held: {} as Partial<Point>,
  staysOpen: false,
  /** How many curls are open. */
  open: 0,
  faults: [] as string[],
};
vi.mock("./flipBook.ts", () => ({
  FLIP_MS: 20,
  openFlipBook(_element: HTMLElement, { pages }: { pages: HTMLElement[] }) {
    let isGone = false;
    Object.assign(curl, { pages: pages.map(({ textContent }) => textContent), held: {}, open: curl.open + 1 });
    let tell = (_event: { data: string }) => {};
    /** A book that was taken away must not be used any more. */
    const use = (what: string) => isGone && curl.faults.push(what);
    const lieFlat = () => {
      use("let go");
      tell({ data: "flipping" });
      if (!curl.staysOpen) tell({ data: "read" });
    };
    return {
      on: (_event: string, listener: typeof tell) => {
        tell = listener;
      },
      userStop: lieFlat,
      flipNext: lieFlat,
      render: { render: () => use("drawn") },
      startUserTouch: () => use("taken"),
      userMove: (point: Point) => {
        use("moved");
        curl.held = point;
      },
      destroy: () => {
        isGone = true;
        curl.open -= 1;
      },
    };
  },
}));

function Reader() {
  const [reader, setReader] = useState<HTMLElement | null>(null);
  usePageTurns(reader);
  const page = useReaderStore((state) => state.currentPage);
  return (
    <div ref={setReader} data-testid="reader">
      <div data-curl-host="" data-testid="page">
        <p key={page?.pageNumber} className="reader-content" style={{ lineHeight: "30px" }}>
          Page {page?.pageNumber}
        </p>
      </div>
    </div>
  );
}

const shownPage = () => useReaderStore.getState().currentPage?.pageNumber;

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  vi.spyOn(HTMLElement.prototype, "clientWidth", "get").mockReturnValue(PAGE_WIDTH);
  Object.defineProperty(document, "timeline", { value: { currentTime: 0 }, configurable: true });
  const page = openPage("Im Wald.");
  const turnBy = (step: number) => async () =>
    act(() => useReaderStore.setState({ currentPage: { ...page, pageNumber: (shownPage() ?? 0) + step } }));
  useReaderStore.setState({ currentPage: { ...page, pageNumber: 5 }, nextPage: turnBy(1), prevPage: turnBy(-1) });
  const { prefs } = useReadingPrefsStore.getState();
  useReadingPrefsStore.setState({ prefs: { ...prefs, pageTurn: { l: "flip", m: "flip", s: "flip" } } });
  Object.assign(curl, { pages: [], held: {}, staysOpen: false, open: 0 });
  // The copies are taken away as soon as they lie flat, and not when their time is over.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});
afterEach(() => {
  vi.useRealTimers();
  expect(curl.faults.splice(0)).toEqual([]);
});

const copies = () => document.querySelectorAll("[data-testid=page-curl]").length;

/** What the first finger came down on hears of it until the end, even when it is gone from the page. */
let touched: Element;

function touch(kind: string, ...fingers: number[]): void {
  if (kind === "touchstart") touched = document.querySelector(".reader-content")!;
  const touches = fingers.map((clientX) => ({ clientX, clientY: 50 }));
  touched.dispatchEvent(Object.assign(new Event(kind, { bubbles: true }), { touches }));
}

test.each([
  ["from the right past the middle turns it", 390, 150, 6, "next", 0],
  ["from the right, let go before the middle, leaves it", 390, 250, 5, "", PAGE_WIDTH - 2],
  ["from the left past the middle turns it back", 10, 250, 4, "prev", PAGE_WIDTH - 4],
  ["from the left, let go before the middle, leaves it", 10, 150, 5, "", 4 - PAGE_WIDTH],
  ["from the right, and is taken over by the system, leaves it", 390, 250, 5, "", PAGE_WIDTH - 2, "touchcancel"],
])("a finger that takes the page %s", async (_which, from, to, page, turn, liesAt, end = "touchend") => {
  render(<Reader />);
  touch("touchstart", from);
  touch("touchmove", to);
  expect(copies()).toBe(1);
  touch(end);
  await expect.poll(copies).toBe(0);
  expect([shownPage(), useReaderTurnStore.getState().turn, curl.held.x]).toEqual([page, turn, liesAt]);
});

test("a finger reads a page that is longer than the window to its end, and turns nothing by that", () => {
  render(<Reader />);
  const page = byTestId("page");
  Object.defineProperties(page, { scrollHeight: { value: 900 }, clientHeight: { value: 400 } });
  touch("touchstart", 390);
  const tops = [200, 100].map((x) => {
    touch("touchmove", x);
    return page.scrollTop;
  });
  expect([tops, copies()]).toEqual([[340, 340], 0]);
});

test("two fingers take no page, nor does one that moves only a little", () => {
  render(<Reader />);
  touch("touchstart", 390, 300);
  touch("touchmove", 150, 100);
  touch("touchend");
  touch("touchstart", 390);
  touch("touchmove", 385);
  expect(copies()).toBe(0);
  touch("touchmove", 150);
  expect(copies()).toBe(1);
});

test.each([
  [350, 150],
  [50, 250],
])("a page that is taken from %i to %i goes back when a second finger comes down", async (from, to) => {
  render(<Reader />);
  touch("touchstart", from);
  touch("touchmove", to);
  touch("touchstart", to, 300);
  touch("touchmove", 200, 300);
  touch("touchend", 300);
  await expect.poll(copies).toBe(0);
  expect(shownPage()).toBe(5);
});

test.each([
  ["forward by its edge", 390, 250, ["Page 5", "Page 6"], 230],
  ["back where it is folded", 10, 150, ["Page 4", "Page 5"], 2 * 130 - PAGE_WIDTH],
])("a finger holds the page %s", async (_which, from, to, pages, x) => {
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(20, 10, PAGE_WIDTH, 600));
  render(<Reader />);
  touch("touchstart", from);
  touch("touchmove", 200);
  await expect.poll(() => curl.pages).toEqual(pages);
  touch("touchmove", to);
  expect(curl.held).toEqual({ x, y: 40 });
  vi.mocked(Element.prototype.getBoundingClientRect).mockRestore();
});

test.each([
  ["next", turnToNextPage, ["Page 5", "Page 6"], undefined],
  ["prev", turnToPrevPage, ["Page 4", "Page 5"], PAGE_WIDTH - 4],
])("a key turns the page by itself: %s", async (turn, press, pages, carriedTo) => {
  render(<Reader />);
  press();
  expect(copies()).toBe(1);
  await expect.poll(copies).toBe(0);
  expect([curl.pages, curl.open, useReaderTurnStore.getState().turn]).toEqual([pages, 0, turn]);
  expect(curl.held.x).toBe(carriedTo);
});

test("a turn takes the place of the one before, whether that has begun or not", async () => {
  render(<Reader />);
  touch("touchstart", 390);
  touch("touchmove", 150);
  await expect.poll(() => curl.held.x).toBeDefined();
  for (const _press of [1, 2]) {
    turnToPrevPage();
    expect(copies()).toBe(1);
  }
  await expect.poll(copies).toBe(0);
  touch("touchend");
  await expect.poll(() => useReaderTurnStore.getState().turn).toBe("next");
  expect([curl.open, shownPage()]).toEqual([0, 4]);
});

test("a copy that never comes to lie doesn't stay over the page", async () => {
  curl.staysOpen = true;
  render(<Reader />);
  byTestId("page").scrollTop = 60;
  turnToNextPage();
  await expect.poll(() => curl.pages).toHaveLength(2);
  expect(copies()).toBe(1);
  // The copy looks like the page, but has nothing by which it could be taken for it.
  expect(document.querySelectorAll("[data-testid=page], [data-curl-host]")).toHaveLength(1);
  expect(document.querySelector(".page-curl-page")?.firstElementChild?.scrollTop).toBe(60);
  const copiesInTheEnd = async () => {
    await vi.runAllTimersAsync();
    return copies();
  };
  await expect.poll(copiesInTheEnd).toBe(0);
});

// @vitest-environment happy-dom
import { useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, render } from "#design/testing/render.ts";
import { usePageTurns } from "./usePageTurns.ts";
import { useReaderTurnStore } from "./useReaderTurnStore.ts";

const PAGE_WIDTH = 400;

/** A book whose pages lie flat as soon as they are let go. */
vi.mock("./flipBook.ts", () => ({
  openFlipBook() {
    let tell = (_event: { data: string }) => {};
    return {
      on: (_event: string, listener: typeof tell) => {
        tell = listener;
      },
      userStop: () => tell({ data: "read" }),
      render: { render() {} },
      startUserTouch() {},
      userMove() {},
      destroy() {},
    };
  },
}));

function Reader() {
  const [reader, setReader] = useState<HTMLElement | null>(null);
  usePageTurns(reader);
  return (
    <div ref={setReader} data-testid="reader">
      <div data-curl-host="">Im Wald.</div>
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
    useReaderStore.setState({ currentPage: { ...page, pageNumber: (shownPage() ?? 0) + step } });
  useReaderStore.setState({ currentPage: { ...page, pageNumber: 5 }, nextPage: turnBy(1), prevPage: turnBy(-1) });
  const { prefs } = useReadingPrefsStore.getState();
  useReadingPrefsStore.setState({ prefs: { ...prefs, pageTurn: { l: "flip", m: "flip", s: "flip" } } });
});

function touch(kind: string, ...fingers: number[]): void {
  const touches = fingers.map((clientX) => ({ clientX, clientY: 50 }));
  byTestId("reader").dispatchEvent(Object.assign(new Event(kind, { bubbles: true }), { touches }));
}

test.each([
  ["from the right past the middle turns it", 390, 150, 6, "next"],
  ["from the right, let go before the middle, leaves it", 390, 250, 5, ""],
  ["from the left past the middle turns it back", 10, 250, 4, "prev"],
  ["from the left, let go before the middle, leaves it", 10, 150, 5, ""],
])("a finger that takes the page %s", async (_which, from, to, page, turn) => {
  render(<Reader />);
  touch("touchstart", from);
  touch("touchmove", to);
  expect(byTestId("page-curl")).toBeTruthy();
  touch("touchend");
  await expect.poll(() => document.querySelector("[data-testid=page-curl]")).toBeNull();
  expect([shownPage(), useReaderTurnStore.getState().turn]).toEqual([page, turn]);
});

test("two fingers take no page, nor does one that moves only a little", () => {
  render(<Reader />);
  const copies = () => document.querySelectorAll("[data-testid=page-curl]").length;
  touch("touchstart", 390, 300);
  touch("touchmove", 150, 100);
  touch("touchend");
  touch("touchstart", 390);
  touch("touchmove", 385);
  expect(copies()).toBe(0);
  touch("touchmove", 150);
  expect(copies()).toBe(1);
});

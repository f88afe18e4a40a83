// @vitest-environment happy-dom
import type { Window as HappyWindow } from "happy-dom";
import { beforeEach, expect, test, vi } from "vitest";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { observeSizes, settle } from "#design/testing/render.ts";
import { turnToNextPage, turnToPrevPage } from "./turnPage.ts";

const nextPage = vi.fn(async () => {});
const prevPage = vi.fn(async () => {});
let sheet: HTMLElement;

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  openPage("Im Wald.");
  useReaderStore.setState({ nextPage, prevPage });
  document.body.innerHTML =
    '<div data-curl-host><p class="reader-content" style="line-height: 30px">Im Wald.</p></div>';
  sheet = document.querySelector<HTMLElement>("[data-curl-host]")!;
});

const FLIP = { l: "flip", m: "flip", s: "flip" } as const;
const SLIDE = { l: "slide", m: "slide", s: "slide" } as const;

test.each([
  ["that curls its pages", {}, "no-preference", 1],
  ["that is to slide them", { pageTurn: SLIDE }, "no-preference", 0],
  ["whose reader wants less motion", {}, "reduce", 0],
])("over the page of a book %s lie %i copies while it turns", async (_which, prefs, motion, copies) => {
  const { settings } = (window as unknown as HappyWindow).happyDOM;
  settings.device.prefersReducedMotion = motion;
  useReadingPrefsStore.setState((state) => ({ prefs: { ...state.prefs, pageTurn: FLIP } }));
  useBookPrefsStore.setState({ prefs });
  const turned = Promise.withResolvers<void>();
  nextPage.mockReturnValue(turned.promise);
  for (const _press of [1, 2]) turnToNextPage();
  expect(document.querySelectorAll('[data-testid="page-curl"]')).toHaveLength(copies);
  turned.resolve();
  await settle();
  settings.device.prefersReducedMotion = "no-preference";
  useBookPrefsStore.setState({ prefs: {} });
  nextPage.mockReset();
});

test("at the end of the book no copy of the page is left over it", async () => {
  const { prefs } = useReadingPrefsStore.getState();
  useReadingPrefsStore.setState({ prefs: { ...prefs, pageTurn: FLIP } });
  const turned = Promise.withResolvers<void>();
  nextPage.mockReturnValueOnce(turned.promise);
  const copies = () => document.querySelectorAll('[data-testid="page-curl"]').length;
  turnToNextPage();
  expect(copies()).toBe(1);
  turned.resolve();
  await settle();
  expect(copies()).toBe(0);
});

test("a page that is longer than the window is read back to its top before the page turns", () => {
  Object.defineProperties(sheet, { scrollHeight: { value: 900 }, clientHeight: { value: 400 } });
  sheet.scrollTop = 500;
  const tops = [1, 2].map(() => {
    turnToPrevPage();
    return sheet.scrollTop;
  });
  // Two lines of what was seen stay in sight.
  expect(tops[0]).toBe(160);
  expect(tops[1]).toBeLessThanOrEqual(0);
  expect(prevPage).not.toHaveBeenCalled();
  // For half a line it isn't worth scrolling: the page is turned.
  sheet.scrollTop = 15;
  turnToPrevPage();
  expect(prevPage).toHaveBeenCalledOnce();
});

test("the page before is shown from its end; where there is none, the first one stays at its top", async () => {
  observeSizes();
  useBookPrefsStore.setState({ prefs: { pageTurn: SLIDE } });
  const end = 900;
  Object.defineProperty(sheet, "scrollHeight", { value: end, configurable: true });
  const scrolledTo = vi.spyOn(sheet, "scrollTo");
  turnToPrevPage();
  await settle();
  expect(scrolledTo).not.toHaveBeenCalled();
  const { currentPage } = useReaderStore.getState();
  prevPage.mockImplementationOnce(async () =>
    useReaderStore.setState({ currentPage: { ...currentPage!, pageNumber: 0 } }),
  );
  turnToPrevPage();
  await settle();
  expect(scrolledTo.mock.calls).toEqual([[{ top: end, behavior: "instant" }]]);
  // A page that is turned to from the one before begins at its top.
  scrolledTo.mockClear();
  sheet.scrollTop = end;
  nextPage.mockImplementationOnce(async () => useReaderStore.setState({ currentPage }));
  turnToNextPage();
  await settle();
  expect([useReaderStore.getState().currentPage, scrolledTo.mock.calls]).toEqual([currentPage, []]);
  vi.unstubAllGlobals();
});

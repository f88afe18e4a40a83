// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { settle } from "#design/testing/render.ts";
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

test("at the end of the book no copy of the page is left over it", async () => {
  const { prefs } = useReadingPrefsStore.getState();
  useReadingPrefsStore.setState({ prefs: { ...prefs, pageTurn: { l: "flip", m: "flip", s: "flip" } } });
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
  sheet.scrollTop = 0;
  turnToPrevPage();
  expect(prevPage).toHaveBeenCalledOnce();
});

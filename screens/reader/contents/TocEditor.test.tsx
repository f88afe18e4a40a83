// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { click, press, render } from "#design/testing/render.ts";
import { TocEditor } from "./TocEditor.tsx";

test("the chapter being read is marked among all of them, and each leads to its page", async () => {
  const page = openPage("Es regnet.");
  const pages = Array.from({ length: 200 }, (_, at) => ({
    pageNumber: at + 1,
    firstSentenceIdx: at,
    rawStart: at * 10,
  }));
  const chapterAt = (at: number) => ({ title: `Kapitel ${at}`, level: 1, sentenceIndex: at, rawStart: at * 10 });
  const goToPage = vi.fn(async () => {});
  useReaderStore.setState({ pageIndex: { pages }, toc: pages.map((_, at) => chapterAt(at)), goToPage });
  const readPage = (pageNumber: number) => useReaderStore.setState({ currentPage: { ...page, pageNumber } });
  readPage(150);
  await act(async () => void render(<TocEditor />));
  const rows = () => [...document.querySelectorAll<HTMLElement>("[data-testid=toc-entry]")];
  const marked = () => rows().flatMap((row, at) => (row.matches("[data-active][aria-current=true]") ? [at] : []));
  expect([rows().length, marked()]).toEqual([200, [149]]);
  expect(rows()[149]!.textContent).toBe("Kapitel 149150");
  act(() => readPage(1));
  expect(marked()).toEqual([0]);
  click(rows()[3]!);
  press(rows()[199]!, "Enter");
  expect(goToPage.mock.calls).toEqual([[4], [200]]);
});

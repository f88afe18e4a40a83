// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, press, render } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { TocEditor } from "./TocEditor.tsx";
import { TocPanelHost } from "./TocPanelHost.tsx";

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
  const scrolledTo = vi.spyOn(Element.prototype, "scrollIntoView");
  await act(async () => void render(<TocEditor />));
  const rows = () => [...document.querySelectorAll<HTMLElement>("[data-testid=toc-entry]")];
  const marked = () => rows().flatMap((row, at) => (row.matches("[data-active][aria-current=true]") ? [at] : []));
  expect([rows().length, marked()]).toEqual([200, [149]]);
  expect(scrolledTo.mock.contexts).toEqual([rows()[149]]);
  expect(rows()[149]!.textContent).toBe("Kapitel 149150");
  expect(rows()[149]!.dataset.progress).toBe("0%");
  act(() => useReaderStore.setState({ totalPages: 200, cachedLayoutKey: { fontSize: 20 } as never }));
  expect(rows()[149]!.dataset.progress).toBe("75%");
  act(() => readPage(1));
  expect(marked()).toEqual([0]);
  // The active row is also scrolled to when the list opens near it.
  scrolledTo.mockClear();
  await act(async () => void render(<TocEditor />));
  expect(scrolledTo.mock.contexts).toEqual([rows()[200]]);
  document.body.lastElementChild!.remove();
  click(rows()[3]!);
  press(rows()[199]!, "Enter");
  expect(goToPage.mock.calls).toEqual([[4], [200]]);
});

test("how many chapters there are is said as soon as that is known", async () => {
  openPage("Es regnet.");
  const { pageIndex } = useReaderStore.getState();
  useReaderStore.setState({ pageIndex: null, toc: [{ title: "Eins", level: 1, sentenceIndex: 0, rawStart: 0 }] });
  useReaderDialogs.getState().open("toc", true);
  await showScreen(<TocPanelHost />);
  await expect.poll(() => act(async () => document.querySelector("[data-testid=toc-panel]"))).not.toBeNull();
  expect(byTestId("toc-panel").textContent).not.toContain("chapter");
  // Until the pages are known, no chapter can be changed.
  expect(document.querySelector("[data-testid=toc-edit-btn]")).toBeNull();
  // The chapters are known a little after the pages.
  act(() => useReaderStore.setState({ pageIndex, isTocKnown: false }));
  expect(byTestId("toc-panel").textContent).not.toContain("chapter");
  act(() => useReaderStore.setState({ isTocKnown: true }));
  expect(byTestId("toc-panel").textContent).toContain("1 chapter");
  click(byTestId("drawer-header-close"));
  expect(document.querySelector("[data-testid=toc-panel]")).toBeNull();
});

// @vitest-environment happy-dom
import { act, useState } from "react";
import { expect, test, vi } from "vitest";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, observeSizes, render, settle } from "#design/testing/render.ts";
import { useFramedPage } from "./useFramedPage.ts";

/**
 * The element is kept in state, not in a ref object, so that a second render hands it to the hook;
 * with null the effect returns at once.
 */
function Sheet() {
  const [sheet, setSheet] = useState<HTMLElement | null>(null);
  useFramedPage(sheet);
  return (
    <div ref={setSheet} data-testid="sheet" style={{ fontSize: "20px", lineHeight: "30px" }}>
      <p className="reader-content" />
    </div>
  );
}

test("a page that is turned to is read from its top; one that is laid out anew stays where it was scrolled", async () => {
  observeSizes();
  const page = openPage("Im Wald.");
  // The page has one line more than was measured, so all its lines stand a little closer.
  const heights = { scrollHeight: 909, clientHeight: 900, offsetHeight: 900 };
  for (const name of ["scrollHeight", "clientHeight", "offsetHeight"] as const) {
    vi.spyOn(HTMLElement.prototype, name, "get").mockReturnValue(heights[name]);
  }
  render(<Sheet />);
  await settle();
  // The styles give a ratio of 30 / 20 = 1.5, and 1.5 × 900 / 909 is about 1.485.
  expect(document.querySelector<HTMLElement>(".reader-content")?.style.lineHeight).toMatch(/^1\.48/);
  const scrollTo = vi.spyOn(byTestId("sheet"), "scrollTo");
  // The copy is a new object even with an unchanged number, so the store's subscriber takes it for
  // a new layout. The work waits for afterLayout, hence the settling before the calls are counted.
  // The count adds up over both calls: none for the same page, one for the turn.
  const show = async (pageNumber: number) => {
    act(() => useReaderStore.getState().setCurrentPage({ ...page, pageNumber }));
    await settle();
    return scrollTo.mock.calls.length;
  };
  expect([await show(1), await show(2)]).toEqual([0, 1]);
  expect(scrollTo).toHaveBeenCalledWith({ top: 0, behavior: "instant" });
  vi.unstubAllGlobals();
});

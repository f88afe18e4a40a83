import { useEffect } from "react";
import { keepInFrame } from "#core/reader/layout/keepInFrame.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { afterLayout } from "./afterLayout.ts";

/** Shows each new page from its top to its last line, also after one that was taller than the window and scrolled. */
export function useFramedPage(page: HTMLElement | null): void {
  useEffect(() => {
    if (!page) return;
    const showText = (isTurned: boolean) =>
      afterLayout(() => {
        if (isTurned) page.scrollTo({ top: 0, behavior: "instant" });
        keepInFrame(page);
      });
    showText(false);
    return useReaderStore.subscribe(({ currentPage }, before) => {
      if (!currentPage || currentPage === before.currentPage) return;
      showText(currentPage.pageNumber !== before.currentPage?.pageNumber);
    });
  }, [page]);
}

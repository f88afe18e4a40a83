import { useLayoutEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** A page is read from its top, also after one that was taller than the window and has been scrolled. */
export function useScrolledToTop(page: HTMLElement | null): void {
  const pageNumber = useReaderStore((state) => state.currentPage?.pageNumber);
  useLayoutEffect(() => {
    if (page && pageNumber !== undefined) page.scrollTop = 0;
  }, [page, pageNumber]);
}

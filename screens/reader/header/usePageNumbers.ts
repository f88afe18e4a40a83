import { selectReadyTotalPages } from "#core/reader/layout/selectPagesReady.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** The id of the element that gets the focus after a jump to a page. */
export const PAGE_REGION_ID = "reader-page-region";

/** Where the reader is, for a page indicator. The count is 0 until the pages of the current text size are known. */
export function usePageNumbers() {
  const { fontSize } = useEffectivePrefs();
  const jumpToPage = useReaderStore((state) => state.jumpToPage);
  return {
    currentPage: useReaderStore((state) => state.currentPage?.pageNumber ?? 0),
    totalPages: useReaderStore(selectReadyTotalPages(fontSize)),
    onGoToPage(page: number) {
      void jumpToPage(page);
      document.getElementById(PAGE_REGION_ID)?.focus({ preventScroll: true });
    },
  };
}

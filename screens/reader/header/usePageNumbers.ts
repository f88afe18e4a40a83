import { selectReadyTotalPages } from "#core/reader/layout/selectPagesReady.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** Where the reader is, for a page indicator. The count is 0 until the pages of the current text size are known. */
export function usePageNumbers() {
  const { fontSize } = useEffectivePrefs();
  return {
    currentPage: useReaderStore((state) => state.currentPage?.pageNumber ?? 0),
    totalPages: useReaderStore(selectReadyTotalPages(fontSize)),
    onGoToPage: useReaderStore((state) => state.jumpToPage),
  };
}

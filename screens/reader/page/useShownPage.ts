import { useState } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/**
 * The page that is shown. While a new layout looks for the reader's place, the store has no current page, but the old
 * text stays.
 */
export function useShownPage() {
  const currentPage = useReaderStore((state) => state.currentPage);
  const [shownPage, setShownPage] = useState(currentPage);
  if (currentPage && currentPage !== shownPage) setShownPage(currentPage);
  return currentPage ?? shownPage;
}

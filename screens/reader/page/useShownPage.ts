import { useState } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";

/** The store has no current page while a new layout looks for the reader's place; the text of the old one stays. */
export function useShownPage() {
  const currentPage = useReaderStore((state) => state.currentPage);
  const [shownPage, setShownPage] = useState(currentPage);
  if (currentPage && currentPage !== shownPage) setShownPage(currentPage);
  return currentPage ?? shownPage;
}

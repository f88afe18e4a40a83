import { useEffect } from "react";
import { useSearchParams } from "react-router";
import { isFullFeatureBook } from "#core/base/language/bookLanguages.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { RECALL_QUERY } from "../../common/addresses.ts";

/** Begins and ends recall as the address says, in books for which there is somewhere to write the answers. */
export function useRecallSession(): void {
  const [query] = useSearchParams();
  const isAsked = query.get(RECALL_QUERY) === "1";
  const bookId = useReaderStore(({ book }) => (isFullFeatureBook(book) ? book?.id : undefined));
  useEffect(() => {
    const { begin, end } = useRecallStore.getState();
    if (isAsked && bookId) begin(bookId);
    else end();
  }, [isAsked, bookId]);
}

/** Ends recall and takes it out of the address, by which it would come back. */
export function useLeaveRecall(): () => void {
  const [, setQuery] = useSearchParams();
  return () => {
    useRecallStore.getState().done();
    const withoutRecall = (query: URLSearchParams) => {
      query.delete(RECALL_QUERY);
      return query;
    };
    setQuery(withoutRecall, { replace: true });
  };
}

export function useIsRecalling(): boolean {
  const bookId = useReaderStore((state) => state.book?.id);
  return useRecallStore((state) => state.bookId !== null && state.bookId === bookId);
}

/** Whether words of the page are hidden, until the answers are checked. */
export function useIsCovering(): boolean {
  const isOpen = useRecallStore((state) => state.checking);
  return useIsRecalling() && !isOpen;
}

import { useEffect, useLayoutEffect, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { usePageLook } from "../preferences/pageLook.ts";
import { useBookPrefsStore } from "../preferences/useBookPrefsStore.ts";
import { isSettledStatus, useReadingPrefsStore } from "../preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { endLayout, loadPaginationForBook } from "./loadPaginationForBook.ts";

/** How long a new layout waits, since more changes follow while a window is resized or a text size chosen. */
const LATER_DELAY_MS = 300;
/** After this time, whoever asked for new pages goes on without them. */
const REPAGINATION_PATIENCE_MS = 25_000;

/**
 * Keeps the open book laid out for the reader's page: its size, font and text. `pageElement` is the visible page, null
 * until it is on screen. To be used once, by the reader's screen.
 */
export function usePaginationCache(pageWidth: number, pageHeight: number, pageElement: HTMLElement | null): void {
  const bookId = useReaderStore((state) => state.book?.id);
  const contentHash = useReaderStore((state) => state.book?.contentHash);
  const isPlaceKnown = useReaderStore(
    (state) => state.serverAnchorText !== undefined && state.serverRawStart !== undefined,
  );
  const look = usePageLook();
  const arePrefsSettled = [
    useReadingPrefsStore((state) => state.status),
    useBookPrefsStore((state) => state.status),
  ].every(isSettledStatus);
  const isReadyToRun =
    !!contentHash && isPlaceKnown && arePrefsSettled && pageWidth > 0 && pageHeight > 0 && pageElement !== null;

  const laidOutBook = useRef<string>(undefined);
  useEffect(() => {
    const layoutKey = { ...look, pageWidth, pageHeight };
    const inputs = { bookId, contentHash, ...layoutKey };
    clientLogger.info("[usePaginationCache] effect", { ...inputs, pageElement: pageElement !== null, isReadyToRun });
    if (!isReadyToRun || !contentHash) return;
    const isFirst = laidOutBook.current !== bookId;
    const { setRepaginating, setRequestRepagination } = useReaderStore.getState();
    if (!isFirst) setRepaginating(true);
    const layout = { layoutKey, pageElement };
    laidOutBook.current = bookId;
    const layOut = () => void loadPaginationForBook(layout);
    const timer = isFirst ? undefined : setTimeout(layOut, LATER_DELAY_MS);
    if (isFirst) layOut();
    const forceRepaginate = async () => {
      clearTimeout(timer);
      clientLogger.info("[forceRepaginate] start", { bookId, contentHash });
      setRepaginating(true);
      const patience = new Promise<void>((resolve) => setTimeout(resolve, REPAGINATION_PATIENCE_MS));
      await Promise.race([loadPaginationForBook({ ...layout, fromScratch: true }), patience]);
    };
    setRequestRepagination(forceRepaginate);
    return () => {
      clearTimeout(timer);
      setRequestRepagination(null);
    };
  }, [isReadyToRun, bookId, contentHash, look, pageWidth, pageHeight, pageElement]);

  // The layout ends before the page leaves the document, since nothing can be measured without it.
  useLayoutEffect(() => endLayout, []);
}

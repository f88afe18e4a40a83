import { useEffect } from "react";
import { getOutboxProcessor } from "#core/data/outbox/OutboxProcessor.ts";
import type { Page } from "#core/text/pages/pages.ts";
import type { ReaderState, ReadingPosition } from "../readerState.ts";
import { useReaderStore } from "../useReaderStore.ts";

/**
 * Keeps the reader's place: each turn of the page is stored on this computer at once, since a window that closes has
 * no time left for it. The books repository tells the backend every few seconds.
 */
export function useAnchorAutoSave(): void {
  useEffect(() => {
    const keep = ({ anchorService, currentPage }: ReaderState) => {
      // The page is to be seen first.
      if (anchorService && currentPage) setTimeout(() => void keepPlace(anchorService, currentPage));
    };
    keep(useReaderStore.getState());
    return useReaderStore.subscribe((state, before) => {
      if (state.currentPage !== before.currentPage || state.anchorService !== before.anchorService) keep(state);
    });
  }, []);

  useEffect(() => {
    const sendWhatWaits = () => {
      if (document.visibilityState === "hidden") getOutboxProcessor().trigger();
    };
    document.addEventListener("visibilitychange", sendWhatWaits);
    return () => document.removeEventListener("visibilitychange", sendWhatWaits);
  }, []);
}

export async function keepPlace(anchor: ReadingPosition, page: Page): Promise<void> {
  const before = anchor.rawStart();
  anchor.syncToPage(page);
  // A book that is only opened, or laid out anew, leaves the reader where they were, on other devices too.
  if (before !== null && anchor.rawStart() !== before) await anchor.save();
}

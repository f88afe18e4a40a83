import { useEffect } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getOutboxProcessor } from "#core/data/outbox/OutboxProcessor.ts";
import type { Page } from "#core/text/pages/pages.ts";
import type { ReaderState, ReadingPosition } from "../readerState.ts";
import { useReaderStore } from "../useReaderStore.ts";

/**
 * From this length on, a text is so long that saving a place takes a tenth of a second, since it is written into the
 * row that holds the text. Saves of such a book are followed by a rest, so that leafing through it leaves the database
 * free for most of the time. In other books nothing waits: a place could be lost when the window closes.
 */
const VERY_LONG_TEXT = 2_000_000;
const REST_PER_WRITING_TIME = 9;
const LONGEST_REST_MS = 1000;

/**
 * Keeps the reader's place: each turn of the page is stored on this computer at once, since a window that closes has
 * no time left for it. The books repository tells the backend every few seconds.
 */
export function useAnchorAutoSave(): void {
  useEffect(() => {
    const keep = ({ anchorService, currentPage }: ReaderState) => {
      // The page is shown before its place is saved.
      if (anchorService && currentPage) setTimeout(() => void keepPlace(anchorService, currentPage));
    };
    keep(useReaderStore.getState());
    return useReaderStore.subscribe((state, before) => {
      if (state.currentPage !== before.currentPage || state.anchorService !== before.anchorService) keep(state);
    });
  }, []);

  useEffect(() => {
    // This also runs before the window closes.
    const sendWhatWaits = () => {
      if (document.visibilityState !== "hidden") return;
      endRest();
      getOutboxProcessor().trigger();
    };
    document.addEventListener("visibilitychange", sendWhatWaits);
    return () => document.removeEventListener("visibilitychange", sendWhatWaits);
  }, []);
}

export async function keepPlace(anchor: ReadingPosition, page: Page): Promise<void> {
  const before = anchor.rawStart();
  anchor.syncToPage(page);
  clientLogger.info("[useAnchorAutoSave] effect → syncToPage", {
    pageNumber: page.pageNumber,
    pageFirstSentenceIdx: page.sentences[0]?.sentenceIdx ?? null,
    turned: anchor.rawStart() !== before,
  });
  // Only a turned page is saved. A book that is just opened, or laid out anew, leaves the reader's place as it is, on
  // other devices too.
  if (before !== null && anchor.rawStart() !== before) await saveInTurn(anchor);
}

const waiting = new Map<ReadingPosition, Promise<void>>();
let free = Promise.resolve();
let endRest = () => {};

/** Saves the place after the save that is under way. Of places that come meanwhile, only the last one is saved. */
function saveInTurn(anchor: ReadingPosition): Promise<void> {
  const planned = waiting.get(anchor);
  if (planned) return planned;
  let startedAt = 0;
  const saved = free.then(() => {
    waiting.delete(anchor);
    startedAt = performance.now();
    return anchor.save();
  });
  waiting.set(anchor, saved);
  free = saved.then(() => {
    if (useReaderStore.getState().rawContent.length < VERY_LONG_TEXT) return;
    const rest = (performance.now() - startedAt) * REST_PER_WRITING_TIME;
    return new Promise((resolve) => {
      endRest = resolve;
      setTimeout(resolve, Math.min(rest, LONGEST_REST_MS));
    });
  });
  return saved;
}

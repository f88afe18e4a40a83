import { analytics } from "#core/base/analytics/analytics.ts";
import { ChatCitationJump, TocJump, TocOpen } from "#core/base/analytics/analyticsEvents.ts";
import { trackEvent } from "#core/base/analytics/trackEvent.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { touchesPage } from "./ink/inkRange.ts";
import { finishedPages } from "./navigationActions.ts";
import type { Passage } from "./readerState.ts";
import { useReaderStore } from "./useReaderStore.ts";

/** None of the functions in this file ever fails: a toast tells of what goes wrong. */

export function navigateToSentence(sentenceIdx: number): Promise<void> {
  return useReaderStore.getState().goToSentence(sentenceIdx);
}

/** Goes to a place in the book. While pages are being laid out, it goes by `sentenceIdx` instead. */
export async function navigateToRawOffset(rawStart: number, sentenceIdx: number): Promise<void> {
  const state = useReaderStore.getState();
  const index = finishedPages(state);
  if (!index?.pages.length) {
    clientLogger.info("[navigation] pageIndex not built — fall back to sentenceIdx", { rawStart, sentenceIdx });
    return navigateToSentence(sentenceIdx);
  }
  const pageNumber = pageByRawOffset(index, rawStart);
  const pages = index.pages.length;
  clientLogger.info("[navigation] raw-offset commit", { rawStart, sentenceIdx, pageNumber, pages });
  return state.goToPage(pageNumber);
}

export function jumpToSentenceAt(sentenceIdx: number, rawStart?: number): Promise<void> {
  return rawStart === undefined ? navigateToSentence(sentenceIdx) : navigateToRawOffset(rawStart, sentenceIdx);
}

export const tocJumpToSentence = trackEvent(TocJump)(jumpToSentenceAt);
export const chatCitationJump = trackEvent(ChatCitationJump)(jumpToSentenceAt);

/** Lights a passage up where a jump has led to it. */
export async function lightUpAfter(jump: Promise<void>, passage: Passage): Promise<void> {
  await jump;
  const { currentPage } = useReaderStore.getState();
  // The reader may have gone on meanwhile.
  if (currentPage && touchesPage(passage, currentPage)) useReaderStore.setState({ litPassage: passage });
}

export function notifyTocOpen(): void {
  analytics.track(TocOpen);
}

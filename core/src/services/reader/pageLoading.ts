import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { buildPageParagraphs } from "#core/text/paragraphs/classifiedParagraphs.ts";
import { reportPageLoadFailed } from "./pageLoadFailure.ts";
import { pageScopedReset, type ReaderState } from "./readerState.ts";
import type { ReaderStoreApi } from "./useReaderStore.ts";

/** Raised by every request for a page: only the answer to the newest one reaches the screen. */
let pageLoadSeq = 0;

/** The newest jump to a sentence that is still being laid out. */
let waitingJump: { sentenceIdx: number } | null = null;

export function invalidatePendingPageLoads(): void {
  pageLoadSeq += 1;
}

export function dropWaitingJump(): void {
  waitingJump = null;
}

export function applyCurrentPage({ getState, setState }: ReaderStoreApi, page: Page): void {
  clientLogger.info("[readerStore] setCurrentPage", {
    pageNumber: page.pageNumber,
    sentenceCount: page.sentences.length,
    atMs: Math.round(performance.now()),
  });
  setState({
    currentPage: page,
    classifiedParagraphs: buildPageParagraphs(page, getState().posHighlight),
    paragraphsFontSize: page.layoutFontSize,
  });
}

/** Shows a page as soon as the book has it. What was open on the page before closes at once. */
export async function asyncGoToPage(store: ReaderStoreApi, pageNumber: number): Promise<void> {
  const { sentenceReader, currentPage } = store.getState();
  if (!sentenceReader) return;
  clientLogger.info("[readerActions] navigateTo", {
    targetPage: pageNumber,
    fromPage: currentPage?.pageNumber ?? null,
    atMs: Math.round(performance.now()),
    caller: new Error().stack?.split("\n").slice(2, 6).join(" | "),
  });
  dropWaitingJump();
  invalidatePendingPageLoads();
  const seq = pageLoadSeq;
  store.setState(pageScopedReset);
  try {
    const page = await sentenceReader.awaitPage(pageNumber);
    if (seq === pageLoadSeq) {
      applyCurrentPage(store, page);
      return;
    }
    clientLogger.info("[readerActions] stale page dropped", {
      target: pageNumber,
      layoutFontSize: page.layoutFontSize,
      sentenceCount: page.sentences.length,
    });
  } catch (error) {
    // A book that was closed meanwhile has nothing left to tell.
    if (store.getState().sentenceReader !== sentenceReader) return;
    reportPageLoadFailed(store, "[readerStore] goToPage failed", error, pageNumber);
  }
}

export async function turnPages(store: ReaderStoreApi, step: 1 | -1): Promise<void> {
  const { currentPage } = store.getState();
  // The reader's place in the book is being looked up: a turn from nowhere would lose it.
  if (!currentPage && waitingJump) return;
  const target = (currentPage?.pageNumber ?? 1) + step;
  const totalPages = knownTotalPages(store.getState());
  if (target < 1 || (totalPages !== null && target > totalPages)) {
    clientLogger.info("[readerActions] goRelative at edge", { target, totalPages });
    return;
  }
  await asyncGoToPage(store, target);
}

/** Null while pages are being laid out: the count and the index are still those of the old layout. */
export function knownTotalPages(state: ReaderState): number | null {
  return isBeingLaidOut(state) ? null : state.totalPages;
}

export function isBeingLaidOut({ repaginating, paginationState }: ReaderState): boolean {
  return repaginating || paginationState === "building";
}

/** Goes to the page of a sentence, which may still have to be laid out. Any newer jump takes its place. */
export async function jumpToSentence(store: ReaderStoreApi, sentenceIdx: number): Promise<void> {
  const { sentenceReader } = store.getState();
  if (!sentenceReader) {
    clientLogger.report.warn("[navigation] no sentenceReader", { sentenceIdx });
    return;
  }
  const jump = { sentenceIdx };
  waitingJump = jump;
  clientLogger.info("[navigation] target set", { sentenceIdx, state: sentenceReader.state() });
  try {
    const { pageNumber } = await sentenceReader.awaitSentence(sentenceIdx);
    if (waitingJump !== jump) {
      clientLogger.info("[navigation] superseded — drop", { ours: sentenceIdx, now: waitingJump?.sentenceIdx ?? null });
      return;
    }
    clientLogger.info("[navigation] commit", { sentenceIdx, pageNumber });
    await asyncGoToPage(store, pageNumber);
  } catch (error) {
    if (waitingJump === jump) waitingJump = null;
    if (store.getState().sentenceReader !== sentenceReader) return;
    reportPageLoadFailed(store, "[navigation] awaitSentence failed", error, null);
  }
}

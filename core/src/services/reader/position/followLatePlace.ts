import type { BookProgress } from "#core/data/backend/records/books.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import type { ReaderState } from "../readerState.ts";
import { useReaderStore } from "../useReaderStore.ts";

/**
 * Goes to the place that the backend knows, when its answer came after the book was opened at `openedAt`, the place
 * known here. Does nothing if the reader has turned a page since. Waits for the pages.
 */
export async function followLatePlace(
  openedAt: number | null,
  progress: BookProgress | null,
  signal: AbortSignal,
): Promise<void> {
  const rawStart = progress?.rawStart ?? null;
  if (rawStart === null || rawStart === openedAt) return;
  await pagesReady(signal);
  if (!signal.aborted) await goOnFrom(openedAt, rawStart, progress?.anchorText);
}

/** Goes to another place, if the reader is still on the page of the first one. Gives whether they are there then. */
export async function goOnFrom(from: number | null, to: number, anchorText?: string | null): Promise<boolean> {
  const { pageIndex, currentPage, anchorService, goToPage } = useReaderStore.getState();
  if (!pageIndex || !anchorService) return false;
  const [formerPage, nextPage] = [pageByRawOffset(pageIndex, from ?? 0), pageByRawOffset(pageIndex, to)];
  if (currentPage?.pageNumber !== formerPage) return false;
  if (nextPage === formerPage) return true;
  anchorService.hydrate(anchorText ?? "", -1, to);
  await goToPage(nextPage);
  return true;
}

export const hasAllPages = ({ paginationState, repaginating }: ReaderState) =>
  paginationState === "ready" && !repaginating;

function pagesReady(signal: AbortSignal): Promise<void> {
  if (hasAllPages(useReaderStore.getState())) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = useReaderStore.subscribe((state) => {
      if (hasAllPages(state)) end();
    });
    const end = () => {
      stop();
      signal.removeEventListener("abort", end);
      resolve();
    };
    signal.addEventListener("abort", end);
  });
}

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
  const { pageIndex, currentPage, anchorService, goToPage } = useReaderStore.getState();
  if (signal.aborted || !pageIndex || !anchorService) return;
  const openedPage = pageByRawOffset(pageIndex, openedAt ?? 0);
  const latePage = pageByRawOffset(pageIndex, rawStart);
  if (currentPage?.pageNumber !== openedPage || latePage === openedPage) return;
  anchorService.hydrate(progress?.anchorText ?? "", -1, rawStart);
  await goToPage(latePage);
}

function pagesReady(signal: AbortSignal): Promise<void> {
  const isReady = ({ paginationState, repaginating }: ReaderState) => paginationState === "ready" && !repaginating;
  if (isReady(useReaderStore.getState())) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = useReaderStore.subscribe((state) => {
      if (isReady(state)) end();
    });
    const end = () => {
      stop();
      signal.removeEventListener("abort", end);
      resolve();
    };
    signal.addEventListener("abort", end);
  });
}

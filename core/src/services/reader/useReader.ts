import { useEffect } from "react";
import { BookOpen } from "#core/base/analytics/analyticsEvents.ts";
import { trackEvent } from "#core/base/analytics/trackEvent.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Book, ManualTocEntry, TocEntry } from "#core/data/backend/records.ts";
import { getBooksRepository } from "#core/data/repositories.ts";
import { HybridManualTocRepository } from "#core/data/toc/HybridManualTocRepository.ts";
import { useReaderStore } from "./useReaderStore.ts";

interface BookOpenResult {
  book: Book;
  toc: TocEntry[];
  anchorText: string | null;
  rawStart: number | null;
}

export const loadBookData = trackEvent(BookOpen, {
  props: (_args: [string], { book }: BookOpenResult) => ({ language: book.language || "unknown" }),
})(async (bookId: string): Promise<BookOpenResult> => {
  const { book, toc, progress } = await getBooksRepository().loadDetail(bookId, true);
  return { book, toc: toc ?? [], anchorText: progress?.anchorText ?? null, rawStart: progress?.rawStart ?? null };
});

/** The chapters that the reader made or changed. Without them the book opens all the same. */
async function listManualToc(bookId: string): Promise<ManualTocEntry[]> {
  try {
    return await HybridManualTocRepository.listByBook(bookId);
  } catch (err) {
    clientLogger.warn("[manualTocEdits] load overlay failed", { bookId, err });
    return [];
  }
}

/** To be called after each change of them. */
export async function loadManualTocOverlay(bookId: string): Promise<void> {
  const entries = await listManualToc(bookId);
  const { book, setManualTocOverlay } = useReaderStore.getState();
  if (book?.id === bookId) setManualTocOverlay(entries);
}

/** Opens the book, and whichever takes its place on the screen. */
export function useReader(bookId: string): void {
  useEffect(() => {
    const opening = new AbortController();
    void openBook(bookId, opening.signal);
    return () => opening.abort();
  }, [bookId]);
}

/** Puts a book into the store, unless another one is opened before it has arrived. */
export async function openBook(bookId: string, signal: AbortSignal): Promise<void> {
  const { book: shown, anchorService: anchorBefore, setBook, setLoading, setError } = useReaderStore.getState();
  const placeBefore = anchorBefore?.rawStart();
  if (shown && shown.id !== bookId) setBook(null);
  setLoading(true);
  // The pages are laid out once the reader's place is known.
  useReaderStore.setState({ error: null, serverAnchorText: undefined, serverRawStart: undefined });
  const ownChapters = listManualToc(bookId);
  try {
    const { book, toc, anchorText, rawStart } = await loadBookData(bookId);
    const manualTocOverlay = await ownChapters;
    if (signal.aborted) return;
    setBook(book);
    // The book may have been read on elsewhere. A page turned since it was opened here is newer still.
    const { anchorService } = useReaderStore.getState();
    const hasMoved = anchorService !== anchorBefore || anchorService?.rawStart() !== placeBefore;
    useReaderStore.setState({
      anchorService: hasMoved ? anchorService : null,
      manualTocOverlay,
      rawApiToc: toc,
      serverAnchorText: anchorText,
      serverRawStart: rawStart,
    });
  } catch (error) {
    if (signal.aborted) return;
    clientLogger.report.error("[useReader] loadBook failed", error, { bookId });
    setError((error instanceof Error && error.message) || "An error occurred");
  }
}

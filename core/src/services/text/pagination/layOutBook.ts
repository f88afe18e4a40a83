import { clientLogger } from "../../logging/clientLogger.ts";
import { useReaderStore } from "../../reader/useReaderStore.ts";
import { getSearchService, getSentenceStore, isProviderRegistered } from "../../registry/storageProviders.ts";
import { AnchorService } from "../AnchorService.ts";
import type { SavedPosition } from "../findAnchorSentence.ts";
import { loadParagraphOverrides } from "../overrides/paragraphOverrides.ts";
import { PageMemCache } from "../PageMemCache.ts";
import { type LayoutKey, type Page, type PageBoundary, pageBySentenceIdx, sameLayoutKey } from "../pages.ts";
import { SentenceCache } from "../SentenceCache.ts";
import { type EnrichedSentence, type SentenceRecord, sentenceAtRawOffset, sentenceRawEnd } from "../sentences.ts";
import { textVersionOf } from "../textVersion.ts";
import { MeasuringPage } from "./MeasuringPage.ts";
import { paginate } from "./paginate.ts";
import { newSentences, storedSentences } from "./sentenceSources.ts";
import { updateToc } from "./updateToc.ts";

/** How long pages are laid out before the window may do something else. */
const SLICE_MS = 8;

export interface LayoutOptions {
  layoutKey: LayoutKey;
  /** The visible page, see `MeasuringPage`. */
  pageElement: HTMLElement;
  /** Makes sentences and pages anew, whatever is stored. */
  fromScratch?: boolean;
}

let running = new AbortController();
let pageCache: PageMemCache | undefined;

export function stopLayout(): void {
  running.abort();
}

/**
 * Gives the open book its pages for a layout: the stored ones, or else new ones. Until the new pages have reached the
 * reader's place in the book, the reader keeps the old ones. Resolves when all is done, also when a newer call has
 * taken over, and when the layout has failed, which the reader store tells.
 */
export async function layOutBook(options: LayoutOptions): Promise<void> {
  stopLayout();
  const run = new AbortController();
  running = run;
  try {
    await layOut(options, run.signal);
  } catch (error) {
    if (run.signal.aborted) return;
    const contentHash = useReaderStore.getState().book?.contentHash;
    clientLogger.report.error("[paginationCacheLoader] compute failed", error, { contentHash });
    useReaderStore.setState({ paginationState: "failed", repaginating: false, compileProgress: null });
  }
}

/** Nothing of a run that has been stopped may reach the reader store: it asks the signal after each wait. */
async function layOut({ layoutKey, pageElement, fromScratch }: LayoutOptions, signal: AbortSignal): Promise<void> {
  const { book, rawContent, rawApiToc, manualTocOverlay } = useReaderStore.getState();
  if (!book?.contentHash) return;
  const chapters = { stored: rawApiToc, manual: manualTocOverlay };
  const corrections = await loadParagraphOverrides(book.id);
  const textVersion = textVersionOf(book.contentHash, chapters, corrections);
  const store = getSentenceStore();
  if (fromScratch) await store.deleteAll(textVersion);
  const cache = new SentenceCache(store, textVersion);
  await cache.init();
  const storedKey = cache.state() === "ready" ? await cache.getCurrentLayoutKey() : null;
  signal.throwIfAborted();
  clientLogger.info("[paginationCacheLoader] layout", { contentHash: book.contentHash, storedKey, layoutKey });

  const anchor = new AnchorService({ bookId: book.id, reader: cache, rawContent });
  const publishReady = (pages: PageBoundary[]) =>
    useReaderStore.setState({
      totalPages: pages.length,
      pageIndex: { pages },
      cachedLayoutKey: layoutKey,
      paginationState: "ready",
      repaginating: false,
      compileProgress: null,
    });

  if (sameLayoutKey(storedKey, layoutKey)) {
    const pages = await cache.getPageBoundaries();
    await showSavedPlace(cache, anchor, pages, signal);
    publishReady(pages);
    // The next layout starts from all sentences: the store keeps them at hand.
    await cache.getAllSentences();
  } else {
    const source = storedKey
      ? storedSentences(await cache.getAllSentences())
      : newSentences({ rawContent, chapters, corrections, signal });
    signal.throwIfAborted();
    if (storedKey) cache.markRepaginating(layoutKey);
    else cache.beginCompute(layoutKey);

    const pages: PageBoundary[] = [];
    const records: SentenceRecord[] = [];
    let isShown = false;
    for await (const sentences of pagesInSlices(source, pageElement, signal)) {
      const pageNumber = pages.length + 1;
      const firstSentenceIdx = records.length;
      for (const sentence of sentences) {
        const record = { ...sentence, contentHash: textVersion, sentenceIdx: records.length, pageNumber };
        records.push(record);
        cache.appendSentence(record);
      }
      pages.push({ pageNumber, firstSentenceIdx, rawStart: records[firstSentenceIdx]?.rawStart ?? 0 });
      if (isShown) continue;
      const saved = currentPlace();
      const place = findPlace(saved, records, firstSentenceIdx);
      if (place) {
        anchor.hydrate(saved.text, place.sentenceIdx, saved.rawStart);
        const page = await cache.getPage(place.pageNumber);
        signal.throwIfAborted();
        showPages(cache, anchor, page);
        isShown = true;
      } else if (!storedKey) {
        reportProgress(sentenceRawEnd(records.at(-1) as SentenceRecord), rawContent.length);
      }
    }
    const storing = cache.notifyComputeComplete(pages.length, layoutKey);
    if (!isShown) {
      await storing;
      await showSavedPlace(cache, anchor, pages, signal);
    }
    publishReady(pages);
    await storing;
  }
  await updateToc(rawContent, chapters, signal);
}

/** The window gets its turn between two pages, so that nothing it does waits for a book. */
async function* pagesInSlices(
  source: AsyncIterable<EnrichedSentence[]> | Iterable<EnrichedSentence[]>,
  pageElement: HTMLElement,
  signal: AbortSignal,
): AsyncGenerator<EnrichedSentence[]> {
  const measuringPage = new MeasuringPage(pageElement);
  try {
    let sliceEnd = performance.now() + SLICE_MS;
    for await (const page of paginate(source, measuringPage)) {
      signal.throwIfAborted();
      yield page;
      if (performance.now() < sliceEnd) continue;
      await scheduler.postTask(() => {});
      signal.throwIfAborted();
      sliceEnd = performance.now() + SLICE_MS;
    }
  } finally {
    measuringPage.remove();
  }
}

/** Where the reader is now, or was when they left the book. */
function currentPlace(): SavedPosition {
  const { anchorService, serverAnchorText, serverRawStart } = useReaderStore.getState();
  if (anchorService) return { text: anchorService.current().text, rawStart: anchorService.rawStart() };
  return { text: serverAnchorText ?? "", rawStart: serverRawStart ?? null };
}

/** Looks for a place among the sentences that have pages, of which those from `firstNew` on have just got theirs. */
function findPlace(
  { text, rawStart }: SavedPosition,
  records: readonly SentenceRecord[],
  firstNew: number,
): SentenceRecord | null | undefined {
  if (rawStart !== null) return sentenceAtRawOffset(records, rawStart);
  const quotation = text.trim();
  if (!quotation) return records[0];
  return records.slice(firstNew).find((sentence) => sentence.displayText.includes(quotation));
}

/** For pages that are all there. */
async function showSavedPlace(
  cache: SentenceCache,
  anchor: AnchorService,
  pages: PageBoundary[],
  signal: AbortSignal,
): Promise<void> {
  const { text, rawStart } = currentPlace();
  await anchor.setByRestoreState(text, rawStart);
  const pageNumber = pageBySentenceIdx({ pages }, anchor.current().sentenceIdx);
  const page = pages.length > 0 ? await cache.getPage(pageNumber) : null;
  signal.throwIfAborted();
  showPages(cache, anchor, page);
}

/** New pages take the place of the old ones, with the reader's place open. */
function showPages(cache: SentenceCache, anchorService: AnchorService, page: Page | null): void {
  pageCache?.dispose();
  pageCache = new PageMemCache(cache, watchCurrentPage);
  const { setCurrentPage } = useReaderStore.getState();
  // Drops the pages of the old layout that are still being loaded.
  setCurrentPage(null);
  useReaderStore.setState({
    sentenceReader: pageCache,
    anchorService,
    paginationState: "building",
    compileProgress: null,
  });
  if (isProviderRegistered("searchService")) getSearchService().markBuilding();
  setCurrentPage(page);
}

function watchCurrentPage(listener: (pageNumber: number) => void): () => void {
  return useReaderStore.subscribe(({ currentPage }, before) => {
    if (currentPage && currentPage.pageNumber !== before.currentPage?.pageNumber) listener(currentPage.pageNumber);
  });
}

function reportProgress(done: number, total: number): void {
  const { compileProgress, setCompileProgress } = useReaderStore.getState();
  const percent = Math.floor((done / total) * 100);
  if (percent !== compileProgress?.percent) setCompileProgress({ stage: "paginate", done, total, percent });
}

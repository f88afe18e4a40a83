import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { LayoutKey, Page, PageBoundary } from "../pages/pages.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import type { SentenceCacheState, SentenceReader } from "./SentenceReader.ts";

const PREFETCH_RADIUS = 10;

/** Calls its listener with the number of each page that the reader turns to. Returns what ends it. */
export type WatchCurrentPage = (listener: (pageNumber: number) => void) => () => void;

/** Keeps the pages around the current one in memory, so that a turn never waits for the database. */
export class PageMemCache implements SentenceReader {
  readonly #inner: SentenceReader;
  #pages = new Map<number, Page>();
  #fetching = new Set<number>();
  readonly #subscriptions: (() => void)[];
  /** Raised by each prefetch run; an older run stops when it sees a newer number. */
  #prefetchToken = 0;

  constructor(inner: SentenceReader, watchCurrentPage: WatchCurrentPage) {
    this.#inner = inner;
    this.#subscriptions = [
      inner.onStateChanged((state) => state === "building" && this.invalidate()),
      watchCurrentPage((pageNumber) => this.refreshWindow(pageNumber)),
    ];
  }

  dispose(): void {
    for (const end of this.#subscriptions) end();
    this.invalidate();
  }

  /** Fetches in flight end in the old map, so that no page of the old layout comes back. */
  invalidate(): void {
    this.#prefetchToken += 1;
    this.#pages = new Map();
    this.#fetching = new Set();
  }

  refreshWindow(centre: number): void {
    if (this.#inner.state() !== "ready") return;
    for (const pageNumber of this.#pages.keys()) {
      if (Math.abs(pageNumber - centre) > PREFETCH_RADIUS) this.#pages.delete(pageNumber);
    }
    void this.#prefetchAround(centre);
  }

  /** Nearest pages first, with room for page turns and input between two of them. */
  async #prefetchAround(centre: number): Promise<void> {
    this.#prefetchToken += 1;
    const token = this.#prefetchToken;
    const lastPage = this.#inner.totalPages() || Number.POSITIVE_INFINITY;
    const distances = Array.from({ length: PREFETCH_RADIUS }, (_, index) => index + 1);
    const order = distances.flatMap((distance) => [centre + distance, centre - distance]);
    let hasFailed = false;
    for (const pageNumber of order.filter((page) => page >= 1 && page <= lastPage)) {
      if (token !== this.#prefetchToken || this.#inner.state() !== "ready") return;
      if (this.#pages.has(pageNumber) || this.#fetching.has(pageNumber)) continue;
      try {
        await this.#fetchAndCache(pageNumber);
      } catch (error) {
        if (!hasFailed) clientLogger.warn("[pageMemCache] prefetch failed", error, { page: pageNumber, centre });
        hasFailed = true;
      }
      await new Promise((resolve) => setTimeout(resolve));
    }
  }

  async #fetchAndCache(pageNumber: number): Promise<void> {
    const pages = this.#pages;
    const fetching = this.#fetching;
    fetching.add(pageNumber);
    try {
      pages.set(pageNumber, await this.#inner.getPage(pageNumber));
    } finally {
      fetching.delete(pageNumber);
    }
  }

  async getPage(pageNumber: number): Promise<Page> {
    return this.#pages.get(pageNumber) ?? this.#inner.getPage(pageNumber);
  }

  awaitPage(pageNumber: number): Promise<Page> {
    return this.#inner.state() === "ready" ? this.getPage(pageNumber) : this.#inner.awaitPage(pageNumber);
  }

  state(): SentenceCacheState {
    return this.#inner.state();
  }

  totalPages(): number | undefined {
    return this.#inner.totalPages();
  }

  getSentenceByIdx(sentenceIdx: number): Promise<SentenceRecord> {
    return this.#inner.getSentenceByIdx(sentenceIdx);
  }

  awaitSentence(sentenceIdx: number): Promise<SentenceRecord> {
    return this.#inner.awaitSentence(sentenceIdx);
  }

  getAllSentences(): Promise<SentenceRecord[]> {
    return this.#inner.getAllSentences();
  }

  getPageBoundaries(): Promise<PageBoundary[]> {
    return this.#inner.getPageBoundaries();
  }

  awaitReady(): Promise<void> {
    return this.#inner.awaitReady();
  }

  onSentenceAppended(listener: (sentence: SentenceRecord) => void): () => void {
    return this.#inner.onSentenceAppended(listener);
  }

  onStateChanged(listener: (state: SentenceCacheState) => void): () => void {
    return this.#inner.onStateChanged(listener);
  }

  getCurrentLayoutKey(): Promise<LayoutKey | null> {
    return this.#inner.getCurrentLayoutKey();
  }
}

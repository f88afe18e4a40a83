import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import { BookSearchEngine } from "./BookSearchEngine.ts";
import { buildWordIndex, type SearchIndexWorker, startSearchIndexWorker } from "./buildWordIndex.ts";
import { type FoundSentence, rankHits } from "./rankHits.ts";
import { SearchIndexStore } from "./SearchIndexStore.ts";
import type { SearchableBook } from "./SearchService.ts";
import type { WordIndex } from "./wordIndex.ts";

const DEFAULT_MAX_HITS = 200;

interface Slot {
  bookId: string;
  textVersion: string;
  isReady: boolean;
  engine: Promise<BookSearchEngine>;
  /** Aborted when another book takes its place. */
  leaving: AbortController;
}

/** Holds the index of one book: the stored one, or else a new one, which is then stored. */
export class SearchIndexClient {
  readonly #store: SearchIndexStore;
  readonly #startWorker: () => SearchIndexWorker;
  #active: Slot | undefined;

  constructor(store: SearchIndexStore, startWorker: () => SearchIndexWorker) {
    this.#store = store;
    this.#startWorker = startWorker;
  }

  isReady(bookId: string): boolean {
    return this.#active?.bookId === bookId && this.#active.isReady;
  }

  /** Settles when the index is there, or another book's has taken its place. An indexed text is left as it is. */
  async build(book: SearchableBook): Promise<void> {
    const { bookId, textVersion } = book;
    if (this.#active?.bookId !== bookId || this.#active.textVersion !== textVersion) {
      this.evict();
      const leaving = new AbortController();
      this.#active = { bookId, textVersion, isReady: false, engine: this.#load(book, leaving.signal), leaving };
    }
    const slot = this.#active;
    try {
      await slot.engine;
      slot.isReady = true;
    } catch (error) {
      if (this.#active !== slot) return;
      this.evict();
      throw error;
    }
  }

  /** The best first. Nothing for a book whose index has been dropped. */
  async search(bookId: string, query: string, maxHits = DEFAULT_MAX_HITS): Promise<FoundSentence[]> {
    const slot = this.#active;
    // The book has its typographic signs folded, so the query needs it too.
    const shown = sanitizeSentence(query.trim()).displayText;
    if (shown === "" || slot?.bookId !== bookId) return [];
    const engine = await slot.engine.catch((error: unknown) => {
      if (this.#active === slot) throw error;
    });
    return engine && this.#active === slot ? rankHits(engine.search(shown, maxHits), shown) : [];
  }

  evict(): void {
    this.#active?.leaving.abort();
    this.#active = undefined;
  }

  async #load(book: SearchableBook, signal: AbortSignal): Promise<BookSearchEngine> {
    const { bookId, textVersion, language, sentencesProvider } = book;
    const startedAt = performance.now();
    const [stored, sentences] = await Promise.all([this.#readStored(textVersion), sentencesProvider()]);
    const index = stored ?? (await this.#build(book, sentences, signal));
    clientLogger.info("[searchIndex] built", {
      bookId,
      sentences: sentences.length,
      source: stored ? "restore" : "build",
      buildMs: Math.round(performance.now() - startedAt),
    });
    // Without what a new layout changes, for which the records are made anew.
    const searched = sentences.map(({ displayText, rawStart }) => ({ displayText, rawStart }));
    return new BookSearchEngine(language, searched, index);
  }

  async #build(
    { textVersion, language }: SearchableBook,
    sentences: readonly SentenceRecord[],
    signal: AbortSignal,
  ): Promise<WordIndex> {
    const index = await buildWordIndex(language, sentences, this.#startWorker(), signal);
    this.#store
      .write({ textVersion, language, sentenceCount: sentences.length }, index)
      .catch((error: unknown) => clientLogger.report.warn("[searchIndex] store write failed", error, { textVersion }));
    return index;
  }

  async #readStored(textVersion: string): Promise<WordIndex | null> {
    try {
      return await this.#store.read(textVersion);
    } catch (error) {
      // The new index takes the place of a damaged one.
      clientLogger.report.warn("[searchIndex] store read failed", error, { textVersion });
      return null;
    }
  }
}

let client: SearchIndexClient | undefined;

export function getSearchIndexClient(): SearchIndexClient {
  client ??= new SearchIndexClient(new SearchIndexStore(loadSqliteHost), startSearchIndexWorker);
  return client;
}

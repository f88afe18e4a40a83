import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import type { FoundSentence } from "./rankHits.ts";
import { SearchIndexStore } from "./SearchIndexStore.ts";
import type { SearchableBook } from "./SearchService.ts";
import {
  type FromSearchIndexWorker,
  type IndexedText,
  packSentences,
  type SearchIndexAnswers,
  type SearchIndexRequest,
  type SectionPart,
  type ToSearchIndexWorker,
} from "./searchIndexMessages.ts";

const DEFAULT_MAX_HITS = 200;

export type SearchIndexWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

interface Slot extends SearchableBook {
  isReady: boolean;
  /** Settles when the index is stored or loaded, or another book's has taken its place. */
  made: Promise<void>;
  /** The index in the worker. There is none as long as nobody searches: a stored one takes no memory. */
  loaded: Promise<void> | undefined;
  isSearched: boolean;
}

interface Pending {
  resolve: (answer: SearchIndexAnswers[keyof SearchIndexAnswers]) => void;
  reject: (error: Error) => void;
}

/** Looks after the index of one book: the stored one, or else a new one, which is then stored. */
export class SearchIndexClient {
  readonly #store: SearchIndexStore;
  readonly #startWorker: () => SearchIndexWorker;
  #worker: SearchIndexWorker | undefined;
  #active: Slot | undefined;
  #lastRequestId = 0;
  readonly #pending = new Map<number, Pending>();

  constructor(store: SearchIndexStore, startWorker: () => SearchIndexWorker) {
    this.#store = store;
    this.#startWorker = startWorker;
  }

  isReady(bookId: string): boolean {
    return this.#active?.bookId === bookId && this.#active.isReady;
  }

  /** A text that is indexed, or about to be, is left as it is. */
  build(book: SearchableBook): Promise<void> {
    const { bookId, textVersion } = book;
    if (this.#active?.bookId === bookId && this.#active.textVersion === textVersion) return this.#active.made;
    this.evict();
    const slot: Slot = { ...book, isReady: false, made: Promise.resolve(), loaded: undefined, isSearched: false };
    this.#active = slot;
    slot.made = this.#make(slot).catch((error: unknown) => {
      if (this.#active === slot) this.evict();
      throw error;
    });
    return slot.made;
  }

  /** Loads the book's index for the searches to come. False when it has been dropped. */
  async load(bookId: string): Promise<boolean> {
    const slot = this.#active;
    if (slot?.bookId !== bookId) return false;
    slot.isSearched = true;
    await slot.made;
    if (this.#active !== slot) return false;
    slot.loaded ??= this.#load(slot);
    await slot.loaded;
    return this.#active === slot;
  }

  /** The best first. Nothing for a book whose index has been dropped. */
  async search(bookId: string, query: string, maxHits = DEFAULT_MAX_HITS): Promise<FoundSentence[]> {
    if (query.trim() === "" || !(await this.load(bookId))) return [];
    return (await this.#ask({ kind: "search", query, maxHits })) ?? [];
  }

  evict(): void {
    this.#active = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
  }

  async #make(slot: Slot): Promise<void> {
    if (!(await this.#isStored(slot.textVersion)) && this.#active === slot) {
      slot.loaded = this.#load(slot);
      await slot.loaded;
    }
    slot.isReady = this.#active === slot;
  }

  async #load(slot: Slot): Promise<void> {
    const { bookId, textVersion, language, sentencesProvider } = slot;
    const startedAt = performance.now();
    const stored = await this.#readStored(textVersion);
    const text = packSentences(language, await sentencesProvider());
    if (this.#active !== slot) return;
    const isRestored = stored !== null && (await this.#restore(textVersion, text, stored));
    if (this.#active !== slot) return;
    if (!isRestored) {
      await this.#ask({ kind: "build", ...text });
      if (this.#active !== slot) return;
      void this.#writeStored(slot, text);
    }
    clientLogger.info("[searchIndex] built", {
      bookId,
      sentences: text.rawStarts.length,
      source: isRestored ? "restore" : "build",
      buildMs: Math.round(performance.now() - startedAt),
    });
  }

  async #restore(textVersion: string, text: IndexedText, parts: SectionPart[]): Promise<boolean> {
    try {
      await this.#ask({ kind: "restore", ...text, parts });
      return true;
    } catch (error) {
      // The new index takes the place of the damaged one.
      clientLogger.report.warn("[searchIndex] stored index is damaged", error, { textVersion });
      return false;
    }
  }

  async #isStored(textVersion: string): Promise<boolean> {
    // What can't be read is made anew.
    return this.#store.has(textVersion).catch(() => false);
  }

  async #readStored(textVersion: string): Promise<SectionPart[] | null> {
    try {
      return await this.#store.read(textVersion);
    } catch (error) {
      clientLogger.report.warn("[searchIndex] store read failed", error, { textVersion });
      return null;
    }
  }

  async #writeStored(slot: Slot, { language, rawStarts }: IndexedText): Promise<void> {
    const { textVersion } = slot;
    const nextPart = async () => {
      const part = this.#active === slot ? await this.#ask({ kind: "export" }) : null;
      if (this.#active !== slot) throw new Error("[searchIndex] another book has taken its place");
      return part;
    };
    try {
      await this.#store.write(textVersion, { nextPart, language, sentenceCount: rawStarts.length });
    } catch (error) {
      clientLogger.report.warn("[searchIndex] store write failed", error, { textVersion });
      return;
    }
    if (this.#active !== slot || slot.isSearched) return;
    slot.loaded = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
  }

  #ask<Request extends SearchIndexRequest>(request: Request): Promise<SearchIndexAnswers[Request["kind"]]> {
    this.#worker ??= this.#newWorker();
    this.#lastRequestId += 1;
    const message: ToSearchIndexWorker = { ...request, requestId: this.#lastRequestId };
    const { promise, resolve, reject } = Promise.withResolvers<SearchIndexAnswers[Request["kind"]]>();
    this.#pending.set(message.requestId, { resolve: resolve as Pending["resolve"], reject });
    this.#worker.postMessage(message);
    return promise;
  }

  #newWorker(): SearchIndexWorker {
    const worker = this.#startWorker();
    worker.onmessage = ({ data }: MessageEvent<FromSearchIndexWorker>) => {
      const asked = this.#pending.get(data.requestId);
      this.#pending.delete(data.requestId);
      if (data.kind === "answer") asked?.resolve(data.answer);
      else asked?.reject(new Error(`[searchIndex] worker error: ${data.message}`));
    };
    worker.onerror = ({ message }) => {
      const error = new Error(`[searchIndex] worker died: ${message || "unknown"}`);
      clientLogger.report.warn("[searchIndex] worker died", error);
      this.#active = undefined;
      this.#endWorker(({ reject }) => reject(error));
    };
    return worker;
  }

  #endWorker(settle: (asked: Pending) => void): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    pending.forEach(settle);
  }
}

let client: SearchIndexClient | undefined;

export function getSearchIndexClient(): SearchIndexClient {
  client ??= new SearchIndexClient(
    new SearchIndexStore(loadSqliteHost),
    () => new Worker(new URL("../../../../../workers/searchIndexWorker.ts", import.meta.url), { type: "module" }),
  );
  return client;
}

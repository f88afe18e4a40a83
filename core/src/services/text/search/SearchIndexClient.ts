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

interface Slot {
  bookId: string;
  textVersion: string;
  isReady: boolean;
  /** Settles when the index is there, or another book's has taken its place. */
  made: Promise<void>;
}

interface Pending {
  resolve: (answer: SearchIndexAnswers[keyof SearchIndexAnswers]) => void;
  reject: (error: Error) => void;
}

/** Has the worker hold the index of one book: the stored one, or else a new one, which is then stored. */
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
    const slot: Slot = { bookId, textVersion, isReady: false, made: Promise.resolve() };
    this.#active = slot;
    slot.made = this.#make(book, slot).catch((error: unknown) => {
      if (this.#active === slot) this.#active = undefined;
      throw error;
    });
    return slot.made;
  }

  /** The best first. Nothing for a book whose index has been dropped. */
  async search(bookId: string, query: string, maxHits = DEFAULT_MAX_HITS): Promise<FoundSentence[]> {
    const slot = this.#active;
    if (query.trim() === "" || slot?.bookId !== bookId) return [];
    await slot.made;
    if (this.#active !== slot) return [];
    return (await this.#ask({ kind: "search", query, maxHits })) ?? [];
  }

  evict(): void {
    this.#active = undefined;
    // A worker that has died holds no index either.
    if (this.#worker) this.#ask({ kind: "evict" }).catch(() => {});
  }

  async #make({ textVersion, language, sentencesProvider }: SearchableBook, slot: Slot): Promise<void> {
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
    slot.isReady = true;
    clientLogger.info("[searchIndex] built", {
      bookId: slot.bookId,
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
      const part = await this.#ask({ kind: "export" });
      if (this.#active !== slot) throw new Error("[searchIndex] another book has taken its place");
      return part;
    };
    try {
      await this.#store.write(textVersion, { nextPart, language, sentenceCount: rawStarts.length });
    } catch (error) {
      clientLogger.report.warn("[searchIndex] store write failed", error, { textVersion });
    }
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
    worker.onerror = ({ message }) => this.#workerDied(message || "unknown");
    return worker;
  }

  #workerDied(reason: string): void {
    const error = new Error(`[searchIndex] worker died: ${reason}`);
    clientLogger.report.warn("[searchIndex] worker died", error);
    this.#worker?.terminate();
    this.#worker = undefined;
    this.#active = undefined;
    const pending = [...this.#pending.values()];
    this.#pending.clear();
    for (const { reject } of pending) reject(error);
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

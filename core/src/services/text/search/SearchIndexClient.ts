import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import { type FoundSentence, foundSentence } from "./foundSentence.ts";
import type { IndexPart } from "./indexParts.ts";
import { SearchIndexStore } from "./SearchIndexStore.ts";
import {
  type FromSearchIndexWorker,
  packSentences,
  type SearchIndexAnswers,
  type SearchIndexRequest,
  type ToSearchIndexWorker,
} from "./searchIndexMessages.ts";

const DEFAULT_MAX_HITS = 200;

export type SearchIndexWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

export interface SearchableBook {
  bookId: string;
  /** See `textVersionOf`. */
  textVersion: string;
  language: string;
  /** Asked when there is no index yet, and when somebody searches. */
  sentencesProvider(): Promise<readonly SentenceRecord[]>;
}

interface Slot extends SearchableBook {
  isReady: boolean;
  /** Settles when the book can be searched, or another one has taken its place. */
  made: Promise<void>;
  /** The index in the worker. There is none as long as nobody searches: a stored one takes no memory. */
  loaded: Promise<void> | undefined;
  /** Somebody searches, or is about to. */
  isAsked: boolean;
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
    const slot: Slot = { ...book, isReady: false, made: Promise.resolve(), loaded: undefined, isAsked: false };
    this.#active = slot;
    slot.made = this.#make(slot).catch((error: unknown) => {
      if (this.#active !== slot) return;
      this.evict();
      throw error;
    });
    return slot.made;
  }

  /** Loads the book's index for the searches to come. False when it has been dropped. */
  async load(bookId: string): Promise<boolean> {
    const slot = this.#active;
    if (slot?.bookId !== bookId) return false;
    slot.isAsked = true;
    await slot.made;
    if (this.#active !== slot) return false;
    slot.loaded ??= this.#load(slot).catch((error: unknown) => {
      if (this.#active !== slot) return;
      // The next search tries again.
      slot.loaded = undefined;
      throw error;
    });
    await slot.loaded;
    return this.#active === slot;
  }

  /** The best first. Nothing for a book whose index has been dropped. */
  async search(bookId: string, query: string, maxHits = DEFAULT_MAX_HITS): Promise<FoundSentence[]> {
    const slot = this.#active;
    if (!slot || query.trim() === "" || !(await this.load(bookId))) return [];
    const hits = await this.#ask({ kind: "search", query, maxHits });
    if (!hits?.length) return [];
    const sentences = await slot.sentencesProvider();
    return hits.flatMap((hit) => {
      const sentence = sentences[hit.sentenceIdx];
      return sentence ? [foundSentence(sentence, hit)] : [];
    });
  }

  evict(): void {
    this.#active = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
  }

  async #make(slot: Slot): Promise<void> {
    // What can't be read is made anew.
    const isStored = await this.#store.has(slot.textVersion).catch((error: unknown) => {
      clientLogger.report.warn("[searchIndex] store read failed", error, { textVersion: slot.textVersion });
      return false;
    });
    if (!isStored && this.#active === slot) await this.#build(slot);
    slot.isReady = this.#active === slot;
  }

  async #build(slot: Slot): Promise<void> {
    const { bookId } = slot;
    const startedAt = performance.now();
    const sentenceCount = await this.#open(slot);
    clientLogger.info("[searchIndex] build start", { bookId, sentences: sentenceCount });
    await this.#askFor(slot, { kind: "index" });
    slot.loaded = Promise.resolve();
    const buildMs = Math.round(performance.now() - startedAt);
    clientLogger.info("[searchIndex] built", { bookId, sentences: sentenceCount, buildMs });
    void this.#keep(slot, sentenceCount);
  }

  /** Then the worker isn't needed any more, unless somebody searches. An index that can't be stored is made again. */
  async #keep(slot: Slot, sentenceCount: number): Promise<void> {
    const { textVersion, language } = slot;
    try {
      await this.#store.write(textVersion, { parts: this.#newParts(slot), language, sentenceCount });
    } catch (error) {
      if (this.#active === slot) clientLogger.report.warn("[searchIndex] store write failed", error, { textVersion });
    }
    if (this.#active !== slot || slot.isAsked) return;
    slot.loaded = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
  }

  async #load(slot: Slot): Promise<void> {
    const { bookId, textVersion } = slot;
    const sentences = await this.#open(slot);
    clientLogger.info("[searchIndex] restore start", { bookId, textVersion, sentences });
    try {
      let sections = 0;
      for await (const part of this.#store.read(textVersion)) {
        await this.#askFor(slot, { kind: "import", part });
        sections += 1;
      }
      await this.#askFor(slot, { kind: "import", part: null });
      clientLogger.info("[searchIndex] restored", { bookId, sentences, sections });
    } catch (error) {
      if (this.#active !== slot) throw error;
      clientLogger.report.warn("[searchIndex] stored index can't be used", error, { textVersion });
      // The next opening of the book stores another one.
      await this.#store.remove(textVersion).catch(() => {});
      await this.#askFor(slot, { kind: "index" });
    }
  }

  /** Brings the text into the worker. Resolves with the number of its sentences. */
  async #open(slot: Slot): Promise<number> {
    const text = packSentences(slot.language, await slot.sentencesProvider());
    const sentenceCount = text.rawStarts.length;
    await this.#askFor(slot, { kind: "open", ...text });
    return sentenceCount;
  }

  async *#newParts(slot: Slot): AsyncGenerator<IndexPart> {
    for (;;) {
      const part = await this.#askFor(slot, { kind: "export" });
      if (!part) return;
      yield part;
    }
  }

  /** Fails when the book has been dropped. */
  async #askFor<Request extends SearchIndexRequest>(
    slot: Slot,
    request: Request,
  ): Promise<SearchIndexAnswers[Request["kind"]]> {
    if (this.#active === slot) {
      const answer = await this.#ask(request);
      if (this.#active === slot) return answer;
    }
    throw new Error("[searchIndex] the book has been left");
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

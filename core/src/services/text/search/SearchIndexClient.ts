import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { loadSqliteHost } from "#core/data/sqlite/loadSqliteHost.ts";
import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { type FoundSentence, foundSentences } from "./foundSentence.ts";
import { SearchIndexStore } from "./SearchIndexStore.ts";
import { type SearchedText, textInMemory } from "./searchedText.ts";
import {
  type FromSearchIndexWorker,
  packSentences,
  type SearchIndexAnswers,
  type SearchIndexRequest,
  type StoredIndex,
  type ToSearchIndexWorker,
} from "./searchIndexMessages.ts";

const DEFAULT_MAX_HITS = 200;
/** Who opens a book to look something up would wait for its index, and finds the same without one. */
const INDEX_AFTER_MS = 1500;
/** Written without blanks: where a word begins depends on what stands around it. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

export type SearchIndexWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

export interface SearchableBook {
  bookId: string;
  /** See `textVersionOf`. */
  textVersion: string;
  language: string;
  /** As it is stored. */
  text: SearchedText;
  /** An index is kept with its text, which may still have to be stored. */
  whenStored(): Promise<void>;
}

/** A text that is being made. It can be searched as soon as it is whole. */
export interface NewText {
  add(sentences: readonly EnrichedSentence[]): void;
  end(): void;
  /** Unless it has ended, the rest won't come. */
  drop(): void;
}

interface Slot extends SearchableBook {
  isReady: boolean;
  /** Settles when the book can be searched, or another one has taken its place. */
  opened: Promise<void>;
  /** Where its index is. Without one, the worker looks through the whole text. */
  readIndex: (() => Promise<StoredIndex>) | undefined;
  isIndexing: boolean;
  /** The worker can search. There is none as long as nobody does: a stored index takes no memory. */
  loaded: Promise<void> | undefined;
  /** Somebody searches, or is about to. */
  isAsked: boolean;
}

interface Pending {
  resolve: (answer: SearchIndexAnswers[keyof SearchIndexAnswers]) => void;
  reject: (error: Error) => void;
}

const waitForFirstSearch = () => new Promise<void>((resolve) => setTimeout(resolve, INDEX_AFTER_MS));

/** Looks after the index of one book: the stored one, or else a new one, which is then stored. */
export class SearchIndexClient {
  readonly #store: SearchIndexStore;
  readonly #startWorker: () => SearchIndexWorker;
  readonly #waitToIndex: () => Promise<void>;
  #worker: SearchIndexWorker | undefined;
  #active: Slot | undefined;
  #lastRequestId = 0;
  readonly #pending = new Map<number, Pending>();

  constructor(store: SearchIndexStore, startWorker: () => SearchIndexWorker, waitToIndex = waitForFirstSearch) {
    this.#store = store;
    this.#startWorker = startWorker;
    this.#waitToIndex = waitToIndex;
  }

  isReady(bookId: string): boolean {
    return this.#active?.bookId === bookId && this.#active.isReady;
  }

  /** Settles when the book can be searched, or when another one has taken its place. */
  open(book: SearchableBook): Promise<void> {
    return this.#slotOf(book)?.opened ?? this.#take(book, (slot) => this.#findIndex(slot)).opened;
  }

  /** Undefined when the text is here already. */
  openNew(book: SearchableBook): NewText | undefined {
    if (this.#slotOf(book)?.isReady) return undefined;
    const sentences: EnrichedSentence[] = [];
    const whole = Promise.withResolvers<void>();
    const slot = this.#take({ ...book, text: textInMemory(sentences) }, () => whole.promise);
    const release = () => {
      slot.text = book.text;
    };
    slot.opened.then(book.whenStored).then(release, () => {
      // Left half made, or not stored: then it stays in memory.
    });
    return {
      add(portion) {
        for (const sentence of portion) sentences.push(sentence);
      },
      end: whole.resolve,
      drop: () => whole.reject(new Error("[searchIndex] the text has been left")),
    };
  }

  #slotOf({ bookId, textVersion }: SearchableBook): Slot | undefined {
    const slot = this.#active;
    return slot?.bookId === bookId && slot.textVersion === textVersion ? slot : undefined;
  }

  #take(book: SearchableBook, open: (slot: Slot) => Promise<void>): Slot {
    this.evict();
    const slot: Slot = {
      ...book,
      isReady: false,
      opened: Promise.resolve(),
      readIndex: undefined,
      isIndexing: false,
      loaded: undefined,
      isAsked: false,
    };
    this.#active = slot;
    slot.opened = open(slot).then(
      () => {
        slot.isReady = true;
      },
      () => {
        if (this.#active === slot) this.evict();
      },
    );
    return slot;
  }

  async #findIndex(slot: Slot): Promise<void> {
    const { textVersion } = slot;
    try {
      if (await this.#store.has(textVersion)) slot.readIndex = () => this.#store.read(textVersion);
    } catch (error) {
      // What can't be read is made anew.
      clientLogger.report.warn("[searchIndex] store read failed", error, { textVersion });
    }
  }

  /** Makes the index of the open book and stores it, unless it has one. */
  async index(): Promise<void> {
    const slot = this.#active;
    await slot?.opened;
    await this.#waitToIndex();
    if (!slot || slot !== this.#active || slot.readIndex || slot.isIndexing) return;
    slot.isIndexing = true;
    const { bookId, textVersion, language } = slot;
    try {
      const startedAt = performance.now();
      clientLogger.info("[searchIndex] build start", { bookId });
      await this.#loadOnce(slot);
      const index = await this.#askFor(slot, { kind: "index" });
      const buildMs = Math.round(performance.now() - startedAt);
      clientLogger.info("[searchIndex] built", { bookId, sentences: index.sentenceCount, buildMs });
      slot.readIndex = async () => index;
      if (!slot.isAsked) this.#rest(slot);
      await slot.whenStored();
      await this.#store.write(textVersion, language, index);
      slot.readIndex = () => this.#store.read(textVersion);
    } catch (error) {
      if (this.#active === slot) clientLogger.report.warn("[searchIndex] no index", error, { textVersion });
    }
    slot.isIndexing = false;
  }

  /** For the searches to come. False when the book has been dropped. */
  async load(bookId: string): Promise<boolean> {
    const slot = this.#active;
    if (slot?.bookId !== bookId) return false;
    slot.isAsked = true;
    // It takes a while to start, which a text that is still being made has time for.
    this.#worker ??= this.#newWorker();
    await slot.opened;
    await this.#loadOnce(slot);
    return this.#active === slot;
  }

  /** The best first. Nothing for a book that has been dropped. */
  async search(bookId: string, typed: string, maxHits = DEFAULT_MAX_HITS): Promise<FoundSentence[]> {
    const slot = this.#active;
    // The book has its typographic signs folded, so the query needs it too.
    const query = sanitizeSentence(typed.trim()).displayText;
    if (!slot || query === "" || !(await this.load(bookId))) return [];
    const withQuery = UNSPACED.test(query) ? await slot.text.sentencesWith(query, maxHits) : [];
    const found = await this.#ask({ kind: "search", query, withQuery, maxHits });
    if (!found) return [];
    const sentences = await slot.text.sentencesAt(found);
    const tell = foundSentences(query);
    return sentences.map((sentence, at) => tell(found[at] as number, sentence));
  }

  evict(): void {
    this.#active = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
  }

  async #loadOnce(slot: Slot): Promise<void> {
    slot.loaded ??= this.#load(slot).catch((error: unknown) => {
      if (this.#active !== slot) return;
      // The next search tries again.
      slot.loaded = undefined;
      throw error;
    });
    await slot.loaded;
  }

  async #load(slot: Slot): Promise<void> {
    const { bookId, textVersion, language, readIndex } = slot;
    try {
      const index = await readIndex?.();
      if (index) {
        const about = { bookId, sentences: index.sentenceCount, sections: index.parts.length };
        clientLogger.info("[searchIndex] restore start", { ...about, textVersion });
        await this.#askFor(slot, { kind: "import", language, ...index });
        clientLogger.info("[searchIndex] restored", about);
        return;
      }
    } catch (error) {
      if (this.#active !== slot) throw error;
      clientLogger.report.warn("[searchIndex] stored index can't be used", error, { textVersion });
      slot.readIndex = undefined;
      void this.index();
    }
    const text = packSentences(await slot.text.all());
    // What is asked next is answered after it.
    this.#askFor(slot, { kind: "text", language, ...text }).catch(() => {
      // And tells of the same failure.
    });
  }

  /** Nobody searches. */
  #rest(slot: Slot): void {
    slot.loaded = undefined;
    this.#endWorker(({ resolve }) => resolve(null));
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

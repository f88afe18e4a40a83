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
const CHARS_PER_PIECE = 30_000;
/**
 * Pages come first: by then most new texts have all of theirs, and the workers that lay out a longer one have started. One
 * more that starts with them would hold them up.
 */
const START_AFTER_MS = 250;

export type SearchIndexWorker = Pick<Worker, "postMessage" | "terminate" | "onmessage" | "onerror">;

export interface SearchableBook {
  bookId: string;
  /** See `textVersionOf`. */
  textVersion: string;
  language: string;
  /** Asked when there is no index yet, and when somebody searches. */
  sentencesProvider(): Promise<readonly SentenceRecord[]>;
  /** An index is kept with its text, which may still have to be stored. */
  whenStored(): Promise<void>;
}

/** Takes the sentences of a text while they are still being made. */
export interface NewTextIndex {
  add(sentences: readonly SentenceRecord[]): void;
  /** The text is whole. */
  end(): void;
  /** Unless it has ended, the rest of the text won't come. */
  drop(): void;
}

interface Slot extends SearchableBook {
  /** That the worker has. */
  sentenceCount: number;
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
    return this.#slotOf(book)?.made ?? this.#take(book, (slot) => this.#make(slot)).made;
  }

  /** Indexes a new text while its pages are laid out. Undefined when there is an index of it. */
  follow(book: SearchableBook): NewTextIndex | undefined {
    if (this.#slotOf(book)?.isReady) return undefined;
    const text = Promise.withResolvers<void>();
    const slot = this.#take(book, async (slot) => {
      await text.promise;
      await this.#finish(slot);
    });
    slot.made.catch(() => {
      // Whoever asks for the index gets another one.
    });
    let waiting: SentenceRecord[] = [];
    let waitingChars = 0;
    let opening: ReturnType<typeof setTimeout> | undefined;
    let isOpen = false;
    const open = () => {
      clearTimeout(opening);
      if (!isOpen) this.#askFor(slot, { kind: "open", language: slot.language }).catch(text.reject);
      isOpen = true;
    };
    const send = () => {
      open();
      this.#sendText(slot, waiting, true).catch(text.reject);
      waiting = [];
      waitingChars = 0;
    };
    return {
      add: (sentences) => {
        opening ??= setTimeout(open, START_AFTER_MS);
        for (const sentence of sentences) {
          waiting.push(sentence);
          waitingChars += sentence.displayText.length;
        }
        if (isOpen && waitingChars > CHARS_PER_PIECE) send();
      },
      end: () => {
        send();
        text.resolve();
      },
      drop: () => text.reject(new Error("[searchIndex] the text has been left")),
    };
  }

  #slotOf({ bookId, textVersion }: SearchableBook): Slot | undefined {
    const slot = this.#active;
    return slot?.bookId === bookId && slot.textVersion === textVersion ? slot : undefined;
  }

  #take(book: SearchableBook, make: (slot: Slot) => Promise<void>): Slot {
    this.evict();
    const made = Promise.resolve();
    const slot: Slot = { ...book, sentenceCount: 0, isReady: false, made, loaded: undefined, isAsked: false };
    this.#active = slot;
    slot.made = make(slot).then(
      () => {
        slot.isReady = this.#active === slot;
      },
      (error: unknown) => {
        if (this.#active !== slot) return;
        this.evict();
        throw error;
      },
    );
    return slot;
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
    if (isStored || this.#active !== slot) return;
    await this.#open(slot, true);
    await this.#finish(slot);
  }

  /** The worker has the whole new text. */
  async #finish(slot: Slot): Promise<void> {
    const { bookId, sentenceCount: sentences } = slot;
    const startedAt = performance.now();
    clientLogger.info("[searchIndex] build start", { bookId, sentences });
    await this.#askFor(slot, { kind: "index" });
    slot.loaded = Promise.resolve();
    const buildMs = Math.round(performance.now() - startedAt);
    clientLogger.info("[searchIndex] built", { bookId, sentences, buildMs });
    void this.#keep(slot);
  }

  /** Then the worker isn't needed any more, unless somebody searches. An index that can't be stored is made again. */
  async #keep(slot: Slot): Promise<void> {
    const { textVersion, language, sentenceCount } = slot;
    try {
      await slot.whenStored();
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
    await this.#open(slot, false);
    const sentences = slot.sentenceCount;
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

  /** Brings the text into the worker. */
  async #open(slot: Slot, isNew: boolean): Promise<void> {
    const sentences = await slot.sentencesProvider();
    slot.sentenceCount = 0;
    await this.#askFor(slot, { kind: "open", language: slot.language });
    await this.#sendText(slot, sentences, isNew);
  }

  async #sendText(slot: Slot, sentences: readonly SentenceRecord[], isNew: boolean): Promise<void> {
    slot.sentenceCount += sentences.length;
    await this.#askFor(slot, { kind: "text", isNew, ...packSentences(sentences) });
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

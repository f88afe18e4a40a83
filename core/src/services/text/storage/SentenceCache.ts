import {
  buildPage,
  isCurrentPaginationCache,
  type LayoutKey,
  PAGINATION_VERSION,
  type Page,
  type PageBoundary,
  SANITIZER_VERSION,
  type SentenceMeta,
} from "../pages/pages.ts";
import { type SentenceRecord, sentencesOfPage } from "../sentences/sentences.ts";
import type { SentenceCacheState, SentenceReader } from "./SentenceReader.ts";
import type { SentenceStore } from "./SentenceStore.ts";

/** Serves one book's sentences: from memory while its pages are being laid out, then from the store. */
export class SentenceCache implements SentenceReader {
  readonly #store: SentenceStore;
  readonly #textVersion: string;
  readonly #appendedListeners = new Set<(sentence: SentenceRecord) => void>();
  readonly #stateListeners = new Set<(state: SentenceCacheState) => void>();
  #state: SentenceCacheState = "building";
  #totalPages: number | undefined;
  #layoutKey: LayoutKey | undefined;
  /** What the running layout has appended so far, by sentence index. */
  #building: SentenceRecord[] = [];
  #onlyPagesChange = false;
  /** The running layout has come to its end, and is being stored. */
  #isStoring = false;

  /** `textVersion` is the key of the book's text with its chapters and corrections, see `textVersionOf`. */
  constructor(store: SentenceStore, textVersion: string) {
    this.#store = store;
    this.#textVersion = textVersion;
  }

  /**
   * Takes over what is stored, if it was made by the current rules, and gives its layout. `known` is what the store has of any
   * version of the text, for who has asked already.
   */
  async init(known?: SentenceMeta | null): Promise<LayoutKey | null> {
    const meta = known === undefined ? await this.#store.getRealMeta(this.#textVersion) : known;
    if (meta?.contentHash !== this.#textVersion) return null;
    if (isCurrentPaginationCache(meta)) {
      this.#becomeReady(meta.totalPages, meta.layoutKey);
      return meta.layoutKey;
    }
    await this.#store.deleteAll(this.#textVersion);
    return null;
  }

  /** A layout of newly made sentences is about to append them. */
  beginCompute(layoutKey: LayoutKey): void {
    this.#layoutKey = layoutKey;
    this.#onlyPagesChange = false;
  }

  /** A new layout of the stored sentences is about to append them. */
  markRepaginating(layoutKey: LayoutKey): void {
    this.#layoutKey = layoutKey;
    this.#onlyPagesChange = true;
    if (this.#state === "ready") this.#changeState("building");
  }

  appendSentence(sentence: SentenceRecord): void {
    this.#building[sentence.sentenceIdx] = sentence;
    for (const listener of this.#appendedListeners) listener(sentence);
  }

  async notifyComputeComplete(totalPages: number, layoutKey: LayoutKey): Promise<void> {
    const write = this.#onlyPagesChange ? "bulkUpdatePageNumber" : "commit";
    this.#isStoring = true;
    await this.#store[write](this.#textVersion, this.#building, layoutKey, SANITIZER_VERSION, PAGINATION_VERSION);
    this.#isStoring = false;
    this.#building = [];
    this.#becomeReady(totalPages, layoutKey);
  }

  state(): SentenceCacheState {
    return this.#state;
  }

  totalPages(): number | undefined {
    return this.#totalPages;
  }

  async getCurrentLayoutKey(): Promise<LayoutKey | null> {
    return (await this.#store.getRealMeta(this.#textVersion))?.layoutKey ?? null;
  }

  async getAllSentences(): Promise<SentenceRecord[]> {
    if (this.#isStoring) return [...this.#building];
    this.#requireReady("getAllSentences");
    return this.#store.getRealAll(this.#textVersion);
  }

  async getPageBoundaries(): Promise<PageBoundary[]> {
    this.#requireReady("getPageBoundaries");
    return this.#store.getPageBoundaries(this.#textVersion);
  }

  async getSentenceByIdx(sentenceIdx: number): Promise<SentenceRecord> {
    const isReady = this.#state === "ready";
    const sentence = isReady
      ? await this.#store.getRealSentence(this.#textVersion, sentenceIdx)
      : this.#building[sentenceIdx];
    if (sentence) return sentence;
    throw new Error(`sentenceCache: sentence ${sentenceIdx} not ${isReady ? "in real store" : "yet computed"}`);
  }

  async getPage(pageNumber: number): Promise<Page> {
    const layoutKey = this.#layoutKey;
    if (!layoutKey) throw new Error(`sentenceCache: page ${pageNumber} requested before any layout is known`);
    if (this.#state === "ready") {
      return buildPage(pageNumber, await this.#store.getRealByPage(this.#textVersion, pageNumber), layoutKey.fontSize);
    }
    const sentences = sentencesOfPage(this.#building, pageNumber);
    if (sentences.length === 0) throw new Error(`sentenceCache: page ${pageNumber} not yet computed`);
    return buildPage(pageNumber, sentences, layoutKey.fontSize);
  }

  awaitReady(): Promise<void> {
    return this.#readyOr(() => false);
  }

  async awaitSentence(sentenceIdx: number): Promise<SentenceRecord> {
    if (!this.#building[sentenceIdx]) await this.#readyOr((sentence) => sentence.sentenceIdx === sentenceIdx);
    return this.getSentenceByIdx(sentenceIdx);
  }

  async awaitPage(pageNumber: number): Promise<Page> {
    // Sentences come in the order of the pages: one of a later page means that this page is whole.
    const isPast = (sentence: SentenceRecord | undefined) => (sentence?.pageNumber ?? 0) > pageNumber;
    if (!isPast(this.#building.at(-1))) await this.#readyOr(isPast);
    return this.getPage(pageNumber);
  }

  onSentenceAppended(listener: (sentence: SentenceRecord) => void): () => void {
    this.#appendedListeners.add(listener);
    return () => this.#appendedListeners.delete(listener);
  }

  onStateChanged(listener: (state: SentenceCacheState) => void): () => void {
    this.#stateListeners.add(listener);
    return () => this.#stateListeners.delete(listener);
  }

  /** Resolves at the first appended sentence that ends the wait, or when the whole layout is ready. */
  #readyOr(endsWait: (sentence: SentenceRecord) => boolean): Promise<void> {
    if (this.#state === "ready") return Promise.resolve();
    return new Promise((resolve) => {
      const end = () => {
        stopAppended();
        stopState();
        resolve();
      };
      const stopAppended = this.onSentenceAppended((sentence) => endsWait(sentence) && end());
      const stopState = this.onStateChanged(end);
    });
  }

  #becomeReady(totalPages: number, layoutKey: LayoutKey): void {
    this.#totalPages = totalPages;
    this.#layoutKey = layoutKey;
    this.#changeState("ready");
  }

  #changeState(state: SentenceCacheState): void {
    this.#state = state;
    for (const listener of this.#stateListeners) listener(state);
  }

  #requireReady(operation: string): void {
    if (this.#state !== "ready") throw new Error(`sentenceCache: ${operation} requires cache state ready`);
  }
}

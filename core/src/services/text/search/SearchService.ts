import type { FoundSentence } from "./foundSentence.ts";
import type { NewText, SearchableBook, SearchIndexClient } from "./SearchIndexClient.ts";

/** A sentence of the open book that a search has found. */
export interface SearchMatch extends FoundSentence {
  /** Null until the pages are laid out. */
  firstPage: number | null;
  hitCount: number;
  pages: number[];
}

export interface SearchSurroundings {
  /** Whether the open book can be searched. */
  publishReady(isReady: boolean): void;
  /** The page of a sentence in the layout of now; null while that is being made. */
  pageOf(sentenceIdx: number): number | null;
}

/** Full-text search in the open book. */
export class SearchService {
  readonly #client: SearchIndexClient;
  readonly #surroundings: SearchSurroundings;
  /** Changes with each call that says anew what can be searched, so that the end of an older one says nothing. */
  #newest = {};
  #attached: SearchableBook | undefined;

  constructor(client: SearchIndexClient, surroundings: SearchSurroundings) {
    this.#client = client;
    this.#surroundings = surroundings;
  }

  /** A book that has its pages. Settles when it can be searched, or when another one has taken its place. */
  async attachToBook(book: SearchableBook): Promise<void> {
    await this.#open(book);
    void this.#client.index();
  }

  /** A book whose text is being made: it can be searched before it has its pages. Undefined when the text is here already. */
  markBuilding(book: SearchableBook): NewText | undefined {
    const text = this.#client.openNew(book);
    void this.#open(book);
    return text;
  }

  detach(): void {
    this.#newest = {};
    this.#attached = undefined;
    this.#client.evict();
    this.#surroundings.publishReady(false);
  }

  /** The best matches first; none for a blank text. Waits for a text that is being made. */
  async query(bookId: string, text: string): Promise<SearchMatch[]> {
    // It may have been lost with its worker.
    if (this.#attached?.bookId !== bookId) return [];
    if (!this.isReady(bookId)) await this.#open(this.#attached);
    const found = await this.#client.search(bookId, text);
    return found.map((sentence) => this.#withPage(sentence));
  }

  /** For somebody who is about to search. What goes wrong here goes wrong again, and is told, with the search itself. */
  prepare(bookId: string): void {
    this.#client.load(bookId).catch(() => {});
  }

  isReady(bookId: string): boolean {
    return this.#client.isReady(bookId);
  }

  #withPage(sentence: FoundSentence): SearchMatch {
    const page = this.#surroundings.pageOf(sentence.firstSentenceIdx);
    return { ...sentence, firstPage: page, hitCount: 1, pages: page === null ? [] : [page] };
  }

  async #open(book: SearchableBook): Promise<void> {
    const newest = {};
    this.#newest = newest;
    this.#attached = book;
    const opened = this.#client.open(book);
    const publish = () => this.#surroundings.publishReady(this.#client.isReady(book.bookId));
    publish();
    await opened;
    if (newest === this.#newest) publish();
  }
}

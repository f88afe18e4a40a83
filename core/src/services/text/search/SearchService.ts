import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { FoundSentence } from "./foundSentence.ts";
import type { NewTextIndex, SearchableBook, SearchIndexClient } from "./SearchIndexClient.ts";

/** A sentence of the open book that a search has found. */
export interface SearchMatch extends FoundSentence {
  firstPage: number;
  hitCount: number;
  pages: number[];
}

export interface SearchSurroundings {
  /** Whether the open book can be searched. */
  publishReady(isReady: boolean): void;
  /** The page of a sentence in the layout of now. */
  pageOf(sentenceIdx: number): number;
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

  /** Settles when the book can be searched, or when another one has taken its place. */
  async attachToBook(book: SearchableBook): Promise<void> {
    const { bookId } = book;
    const newest = this.#publish(false);
    this.#attached = book;
    try {
      await this.#client.build(book);
    } catch (error) {
      clientLogger.report.warn("[searchService] index.build failed", error, { bookId });
    }
    if (newest === this.#newest && this.#client.isReady(bookId)) this.#publish(true);
  }

  /** A text that is about to be attached, whose sentences are still being made. */
  follow(book: SearchableBook): NewTextIndex | undefined {
    return this.#client.follow(book);
  }

  detach(): void {
    this.#publish(false);
    this.#attached = undefined;
    this.#client.evict();
  }

  /** The book gets new pages. Its index is kept: only another text needs another one. */
  markBuilding(): void {
    this.#publish(false);
  }

  /** The best matches first; none for a blank text. Waits for an index that is being built. */
  async query(bookId: string, text: string): Promise<SearchMatch[]> {
    // The index may have been lost with its worker.
    if (this.#attached?.bookId !== bookId) return [];
    if (!this.isReady(bookId)) await this.attachToBook(this.#attached);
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
    return { ...sentence, firstPage: page, hitCount: 1, pages: [page] };
  }

  #publish(isReady: boolean): object {
    this.#newest = {};
    this.#surroundings.publishReady(isReady);
    return this.#newest;
  }
}

import { Index, Resolver } from "flexsearch";
import type { RankedSentences, WordLists } from "./SentenceLists.ts";
import { searchTokenizer } from "./tokenizeForSearch.ts";

export interface SearchHit {
  sentenceIdx: number;
  /** Lower ranks higher. */
  score: number;
}

/** Sentences that hold only some of the words come after all those that hold every word. */
const LENIENT_SCORE = 1_000_000;
const SENTENCE_END = /(?<=[.!?…。！？])\s*/u;

/** Searches one book, whose documents are its sentences. */
export class BookSearchEngine {
  readonly #tokenize: (text: string) => string[];
  /** Finds words by their beginnings. */
  readonly #forward: Index;
  /** Finds misspelt ones, too. */
  readonly #tolerant: Index;

  constructor(language: string, lists: WordLists) {
    const tokenize = searchTokenizer(language);
    this.#tokenize = (query) => tokenize([query]).flat();
    this.#forward = this.#indexOver((word) => lists.withBeginning(word));
    this.#tolerant = this.#indexOver((word) => lists.withMisspelt(word));
  }

  /** Filled by the library, an index of a long book would take half a minute and hundreds of megabytes. */
  #indexOver(sentencesWith: (word: string) => RankedSentences | undefined): Index {
    return Object.assign(new Index({ encode: this.#tokenize }), { map: { get: sentencesWith } });
  }

  /** The best first. `withQuery` are the sentences that have the query in them as it was typed. */
  search(query: string, withQuery: readonly number[], limit: number): SearchHit[] {
    let strict = this.#withAllWords(this.#tokenize(query), limit);
    if (strict.length === 0) strict = this.#withWholeSentence(query, limit);
    if (strict.length === 0) strict = [...withQuery];
    const isStrict = new Set(strict);
    const found = new Set([...strict, ...this.#withSomeWords(query, limit)]);
    return [...found].slice(0, limit).map((sentenceIdx, rank) => ({
      sentenceIdx,
      score: isStrict.has(sentenceIdx) ? rank : LENIENT_SCORE + rank,
    }));
  }

  #withAllWords([first, ...others]: string[], limit: number): number[] {
    if (!first || others.length === 0) return [];
    const index = this.#forward;
    let found = new Resolver({ index, query: first });
    for (const query of others) found = found.and({ index, query });
    return found.resolve({ limit }) as number[];
  }

  /** For a query of several sentences. */
  #withWholeSentence(query: string, limit: number): number[] {
    const parts = query.split(SENTENCE_END).filter((part) => part.trim() !== "");
    if (parts.length < 2) return [];
    return parts.flatMap((part) => this.#withAllWords(this.#tokenize(part), limit));
  }

  #withSomeWords(query: string, limit: number): number[] {
    return [this.#forward, this.#tolerant].flatMap(
      (index) => index.search(query, { limit, suggest: true }) as number[],
    );
  }
}

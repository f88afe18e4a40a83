import { Index, Resolver } from "flexsearch";
import type { SentenceRecord } from "../sentences/sentences.ts";
import { type RankedSentences, SentenceLists } from "./SentenceLists.ts";
import { searchTokenizer } from "./tokenizeForSearch.ts";
import type { WordIndex } from "./wordIndex.ts";

export type IndexedSentence = Pick<SentenceRecord, "sentenceIdx" | "displayText" | "rawStart">;

export interface SearchHit extends IndexedSentence {
  /** Lower ranks higher. */
  score: number;
}

/** Sentences that hold only some of the words come after all those that hold every word. */
const LENIENT_SCORE = 1_000_000;
const SENTENCE_END = /(?<=[.!?…。！？])\s*/u;
/** Written without blanks: where a word begins depends on what stands around it. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

/** Searches one book, whose documents are its sentences. */
export class BookSearchEngine {
  readonly #tokenize: (text: string) => string[];
  readonly #sentences: readonly IndexedSentence[];
  /** Finds words by their beginnings. */
  readonly #forward: Index;
  /** Finds misspelt ones, too. */
  readonly #tolerant: Index;

  constructor(language: string, sentences: readonly IndexedSentence[], words: WordIndex) {
    const tokenize = searchTokenizer(language);
    this.#tokenize = (query) => tokenize([query]).flat();
    this.#sentences = sentences;
    const lists = new SentenceLists(words);
    this.#forward = this.#indexOver((word) => lists.withBeginning(word));
    this.#tolerant = this.#indexOver((word) => lists.withMisspelt(word));
  }

  /** Filled by the library, an index of a long book would take half a minute and hundreds of megabytes. */
  #indexOver(sentencesWith: (word: string) => RankedSentences | undefined): Index {
    return Object.assign(new Index({ encode: this.#tokenize }), { map: { get: sentencesWith } });
  }

  /** The best first. */
  search(query: string, limit: number): SearchHit[] {
    let strict = this.#withAllWords(this.#tokenize(query), limit);
    if (strict.length === 0) strict = this.#withWholeSentence(query, limit);
    if (strict.length === 0 && UNSPACED.test(query)) strict = this.#withText(query, limit);
    const merged = firstOfEach([...strict, ...this.#withSomeWords(query, limit)], limit);
    const isStrict = new Set(strict);
    return merged.flatMap((id, rank) => {
      const sentence = this.#sentences[id];
      return sentence ? [{ ...sentence, score: isStrict.has(id) ? rank : LENIENT_SCORE + rank }] : [];
    });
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
    return firstOfEach(
      parts.flatMap((part) => this.#withAllWords(this.#tokenize(part), limit)),
      limit,
    );
  }

  #withText(query: string, limit: number): number[] {
    const found: number[] = [];
    for (const [at, { displayText }] of this.#sentences.entries()) {
      if (found.length === limit) break;
      if (displayText.includes(query)) found.push(at);
    }
    return found;
  }

  #withSomeWords(query: string, limit: number): number[] {
    return [this.#forward, this.#tolerant].flatMap(
      (index) => index.search(query, { limit, suggest: true }) as number[],
    );
  }
}

function firstOfEach(ids: readonly number[], limit: number): number[] {
  return [...new Set(ids)].slice(0, limit);
}

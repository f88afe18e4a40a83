import { Index, Resolver } from "flexsearch";
import type { SentenceRecord } from "../sentences/sentences.ts";
import { searchTokenizer } from "./tokenizeForSearch.ts";

export type IndexedSentence = Pick<SentenceRecord, "sentenceIdx" | "displayText" | "rawStart">;

/** Both indexes as texts, by the index's name and the library's own key. */
export type SearchSections = Record<string, string>;

export interface SearchHit extends IndexedSentence {
  /** Lower ranks higher. */
  score: number;
}

/** "forward" finds words by their beginnings, "tolerant" also misspelt ones. */
const INDEX_NAMES = ["forward", "tolerant"] as const;
type IndexName = (typeof INDEX_NAMES)[number];

/** Sentences that hold only some of the words come after all those that hold every word. */
const LENIENT_SCORE = 1_000_000;
const SENTENCE_END = /(?<=[.!?…。！？])\s*/u;
/** Written without blanks: where a word begins depends on what stands around it. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

/** The index of one book, whose documents are its sentences. */
export class BookSearchEngine {
  readonly #tokenize: (text: string) => string[];
  readonly #sentences: readonly IndexedSentence[];
  readonly #indexes: Record<IndexName, Index>;

  constructor(language: string, sentences: readonly IndexedSentence[]) {
    this.#tokenize = searchTokenizer(language);
    this.#sentences = sentences;
    this.#indexes = { forward: this.#newIndex("forward"), tolerant: this.#newIndex("tolerant") };
  }

  /** Returns what `importSections` takes. */
  build(): SearchSections {
    const sections: SearchSections = {};
    for (const name of INDEX_NAMES) {
      const index = this.#newIndex(name);
      for (const [at, { displayText }] of this.#sentences.entries()) index.add(at, displayText);
      const exported: SearchSections = {};
      index.export((key, data) => {
        exported[`${name}:${key}`] = data;
      });
      // The lists of a grown index have room for more and take three times the memory.
      this.importSections(exported);
      Object.assign(sections, exported);
    }
    return sections;
  }

  /** Throws when they are damaged. */
  importSections(sections: SearchSections): void {
    for (const [key, data] of Object.entries(sections)) {
      const name = INDEX_NAMES.find((name) => key.startsWith(`${name}:`));
      if (name) this.#indexes[name].import(key.slice(name.length + 1), data);
    }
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
    const index = this.#indexes.forward;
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
    return INDEX_NAMES.flatMap((name) => this.#indexes[name].search(query, { limit, suggest: true }) as number[]);
  }

  #newIndex(tokenize: IndexName): Index {
    return new Index({ tokenize, resolution: 9, encode: this.#tokenize });
  }
}

function firstOfEach(ids: readonly number[], limit: number): number[] {
  return [...new Set(ids)].slice(0, limit);
}

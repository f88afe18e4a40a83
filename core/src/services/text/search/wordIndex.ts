import { searchTokenizer } from "./tokenizeForSearch.ts";

/** The words of a text and where they stand. */
export interface WordIndex {
  /** Each word once, sorted. */
  terms: readonly string[];
  /** All words in the order of the text, by their places in `terms`. */
  words: Uint32Array;
  /** Where each sentence ends in `words`. */
  sentenceEnds: Uint32Array;
}

/** To be cut into words in one go. */
const SENTENCES_AT_ONCE = 200;

/** Takes the sentences of a text in order, in as many pieces as they come, and gives the index of them all. */
export class WordIndexer {
  readonly #tokenize: (texts: readonly string[]) => string[][];
  /** Numbered as they come. */
  readonly #numbers = new Map<string, number>();
  readonly #words: number[] = [];
  readonly #sentenceEnds: number[] = [];

  constructor(language: string) {
    this.#tokenize = searchTokenizer(language);
  }

  get sentenceCount(): number {
    return this.#sentenceEnds.length;
  }

  add(sentences: readonly { displayText: string }[]): void {
    for (let start = 0; start < sentences.length; start += SENTENCES_AT_ONCE) {
      const portion = sentences.slice(start, start + SENTENCES_AT_ONCE);
      for (const terms of this.#tokenize(portion.map(({ displayText }) => displayText))) {
        for (const term of terms) {
          const number = this.#numbers.get(term) ?? this.#numbers.size;
          this.#numbers.set(term, number);
          this.#words.push(number);
        }
        this.#sentenceEnds.push(this.#words.length);
      }
    }
  }

  finish(): WordIndex {
    const terms = [...this.#numbers.keys()].sort(byCodeUnits);
    const places = new Uint32Array(terms.length);
    for (const [place, term] of terms.entries()) places[this.#numbers.get(term) as number] = place;
    const words = Uint32Array.from(this.#words, (number) => places[number] as number);
    return { terms, words, sentenceEnds: Uint32Array.from(this.#sentenceEnds) };
  }
}

const byCodeUnits = (a: string, b: string) => (a < b ? -1 : 1);

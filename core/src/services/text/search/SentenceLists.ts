import { hasOneMore, withSwappedLetters } from "./spellings.ts";
import type { WordIndex } from "./wordIndex.ts";

/** Sentences by how near to their beginning a word stands, as the full-text library has them. */
export type RankedSentences = number[][];

/** Tells in which sentences a word stands. */
export interface WordLists {
  /** With a word that begins so. */
  withBeginning(beginning: string): RankedSentences | undefined;
  /** With this word, or one that becomes it when a letter is left out or changes places with the next. The first letter holds. */
  withMisspelt(word: string): RankedSentences | undefined;
}

const RANKS = 9;

/** Those of an index. They are made when they are asked for, so a long book is indexed in no time. */
export class SentenceLists implements WordLists {
  readonly #index: WordIndex;
  /** The places of all words in the text, word by word. */
  readonly #places: Uint32Array;
  /** Where those of each word begin in `#places`. */
  readonly #starts: Uint32Array;

  constructor(index: WordIndex) {
    const { terms, words } = index;
    const starts = new Uint32Array(terms.length + 1);
    for (const word of words) starts[word + 1] = (starts[word + 1] as number) + 1;
    for (let term = 0; term < terms.length; term += 1) {
      starts[term + 1] = (starts[term + 1] as number) + (starts[term] as number);
    }
    const next = starts.slice();
    const places = new Uint32Array(words.length);
    for (const [place, word] of words.entries()) {
      const at = next[word] as number;
      places[at] = place;
      next[word] = at + 1;
    }
    this.#index = index;
    this.#places = places;
    this.#starts = starts;
  }

  withBeginning(beginning: string): RankedSentences | undefined {
    const [first, end] = this.#termsFrom(beginning);
    return this.#rank([this.#places.subarray(this.#starts[first], this.#starts[end])]);
  }

  withMisspelt(word: string): RankedSentences | undefined {
    const { terms } = this.#index;
    const meant = new Set<number>();
    for (const spelling of [word, ...withSwappedLetters(word)]) {
      const [at] = this.#termsFrom(spelling);
      if (terms[at] === spelling) meant.add(at);
    }
    if (word.length > 1) {
      const [first, end] = this.#termsFrom(word.charAt(0));
      for (let at = first; at < end; at += 1) if (hasOneMore(terms[at] as string, word)) meant.add(at);
    }
    return this.#rank([...meant].map((term) => this.#places.subarray(this.#starts[term], this.#starts[term + 1])));
  }

  /** Where the terms with a beginning stand. */
  #termsFrom(beginning: string): [first: number, end: number] {
    const { terms } = this.#index;
    const firstWhere = (holds: (term: string) => boolean, from = 0) => {
      let [low, high] = [from, terms.length];
      while (low < high) {
        const middle = (low + high) >> 1;
        if (holds(terms[middle] as string)) high = middle;
        else low = middle + 1;
      }
      return low;
    };
    const first = firstWhere((term) => term >= beginning);
    return [first, firstWhere((term) => !term.startsWith(beginning), first)];
  }

  #rank(portions: readonly Uint32Array[]): RankedSentences | undefined {
    const places = new Uint32Array(portions.reduce((length, portion) => length + portion.length, 0));
    if (places.length === 0) return undefined;
    let filled = 0;
    for (const portion of portions) {
      places.set(portion, filled);
      filled += portion.length;
    }
    places.sort();
    const { sentenceEnds } = this.#index;
    const ranked: RankedSentences = [];
    let [sentence, start, latest] = [0, 0, -1];
    for (const place of places) {
      while (place >= (sentenceEnds[sentence] as number)) {
        start = sentenceEnds[sentence] as number;
        sentence += 1;
      }
      // Its first place in a sentence counts.
      if (sentence === latest) continue;
      latest = sentence;
      const rank = rankOf(place - start, (sentenceEnds[sentence] as number) - start);
      ranked[rank] ??= [];
      (ranked[rank] as number[]).push(sentence);
    }
    return ranked;
  }
}

/** Of a long sentence, each rank takes a part; the first word has one for itself. */
export function rankOf(place: number, wordCount: number): number {
  if (place === 0 || wordCount <= RANKS) return place;
  return Math.floor(((RANKS - 1) / wordCount) * place + 1);
}

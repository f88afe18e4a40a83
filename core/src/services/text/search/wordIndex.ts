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

export function indexWords(language: string, sentences: readonly { displayText: string }[]): WordIndex {
  const tokenize = searchTokenizer(language);
  /** Numbered as they come. */
  const numbers = new Map<string, number>();
  const words: number[] = [];
  const sentenceEnds = new Uint32Array(sentences.length);
  for (let start = 0; start < sentences.length; start += SENTENCES_AT_ONCE) {
    const portion = sentences.slice(start, start + SENTENCES_AT_ONCE);
    for (const [at, terms] of tokenize(portion.map(({ displayText }) => displayText)).entries()) {
      for (const term of terms) {
        const number = numbers.get(term) ?? numbers.size;
        numbers.set(term, number);
        words.push(number);
      }
      sentenceEnds[start + at] = words.length;
    }
  }
  const terms = [...numbers.keys()].sort(byCodeUnits);
  const places = new Uint32Array(terms.length);
  for (const [place, term] of terms.entries()) places[numbers.get(term) as number] = place;
  return { terms, words: Uint32Array.from(words, (number) => places[number] as number), sentenceEnds };
}

const byCodeUnits = (a: string, b: string) => (a < b ? -1 : 1);

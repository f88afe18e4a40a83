import { searchTokenizer } from "./tokenizeForSearch.ts";

/** The sentences in which each word of a text stands, in few pieces that are sent and stored in no time. */
export interface WordIndex {
  /** Each word once, in ascending order and on a line of its own. */
  words: string;
  /** Where the places of each word end in `places`. */
  ends: Uint32Array<ArrayBuffer>;
  /** For each sentence with the word its index, and in the lowest bits the step at which the word comes first. */
  places: Uint32Array<ArrayBuffer>;
}

/** Into so many a sentence is divided. Its first word has the first one for itself. */
export const STEPS = 9;
const STEP_BITS = 4;

export const sentenceOf = (place: number) => place >>> STEP_BITS;
export const stepIn = (place: number) => place & ((1 << STEP_BITS) - 1);

/** A book's sentences, in order and in as many portions as there are; the last one says so. */
export interface IndexPortion {
  language: string;
  sentences: string[];
  isLast: boolean;
}

/** The work of a worker that indexes one book: it answers the last portion with the index. */
export function wordIndexer(): (portion: IndexPortion) => WordIndex | null {
  const placesOf = new Map<string, number[]>();
  let sentenceIdx = 0;
  return ({ language, sentences, isLast }) => {
    const tokenize = searchTokenizer(language);
    for (const sentence of sentences) {
      addWords(placesOf, tokenize(sentence), sentenceIdx);
      sentenceIdx += 1;
    }
    return isLast ? packIndex(placesOf) : null;
  };
}

function addWords(placesOf: Map<string, number[]>, sentence: readonly string[], sentenceIdx: number): void {
  for (const [at, word] of sentence.entries()) {
    const places = placesOf.get(word);
    const place = (sentenceIdx << STEP_BITS) + stepOf(at, sentence.length);
    if (!places) placesOf.set(word, [place]);
    else if (sentenceOf(places.at(-1) as number) !== sentenceIdx) places.push(place);
  }
}

function stepOf(at: number, sentenceLength: number): number {
  return sentenceLength <= STEPS || at === 0 ? at : Math.floor((at * (STEPS - 1)) / sentenceLength) + 1;
}

function packIndex(placesOf: Map<string, number[]>): WordIndex {
  const words = [...placesOf.keys()].sort();
  const lists = words.map((word) => placesOf.get(word) ?? []);
  const ends = new Uint32Array(words.length);
  const places = new Uint32Array(lists.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const [at, list] of lists.entries()) {
    places.set(list, end);
    end += list.length;
    ends[at] = end;
  }
  return { words: words.join("\n"), ends, places };
}

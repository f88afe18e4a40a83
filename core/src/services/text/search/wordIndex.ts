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

/** In no language a word goes past it. */
const BLANK = " ";
/** To be cut into words in one go. */
const PIECES_AT_ONCE = 1000;

/** Takes the sentences of a text in order, in as many portions as they come, and gives the index of them all. */
export class WordIndexer {
  readonly #tokenize: (texts: readonly string[]) => string[][];
  /** What stands between two blanks, numbered as it comes. It is cut into words once, however often it comes again. */
  readonly #pieces = new Map<string, number>();
  /** The words of each piece. */
  readonly #wordsOf: string[][] = [];
  /** The whole text, by the numbers of its pieces. */
  readonly #text: number[] = [];
  /** Where each sentence ends in `#text`. */
  readonly #ends: number[] = [];

  constructor(language: string) {
    this.#tokenize = searchTokenizer(language);
  }

  add(sentences: readonly { displayText: string }[]): void {
    let unknown: string[] = [];
    const learn = () => {
      for (const words of this.#tokenize(unknown)) this.#wordsOf.push(words);
      unknown = [];
    };
    for (const { displayText } of sentences) {
      for (const piece of displayText.split(BLANK)) {
        let number = this.#pieces.get(piece);
        if (number === undefined) {
          number = this.#pieces.size;
          this.#pieces.set(piece, number);
          if (unknown.push(piece) === PIECES_AT_ONCE) learn();
        }
        this.#text.push(number);
      }
      this.#ends.push(this.#text.length);
    }
    learn();
  }

  finish(): WordIndex {
    const terms = [...new Set(this.#wordsOf.flat())].sort();
    const places = new Map(terms.map((term, place) => [term, place]));
    const placesOf = this.#wordsOf.map((words) => words.map((word) => places.get(word) as number));
    const words: number[] = [];
    let at = 0;
    const sentenceEnds = Uint32Array.from(this.#ends, (end) => {
      for (; at < end; at += 1) {
        for (const place of placesOf[this.#text[at] as number] as number[]) words.push(place);
      }
      return words.length;
    });
    return { terms, words: Uint32Array.from(words), sentenceEnds };
  }
}

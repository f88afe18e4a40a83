import { firstIndexWhere, type SentenceRecord } from "../sentences/sentences.ts";
import { searchTokenizer } from "./tokenizeForSearch.ts";
import { STEPS, sentenceOf, stepIn, type WordIndex } from "./wordIndex.ts";

export type SearchedSentence = Pick<SentenceRecord, "displayText" | "rawStart">;

export interface SearchHit extends SearchedSentence {
  sentenceIdx: number;
  /** Lower ranks higher. */
  score: number;
}

/** How a word of the book may differ from the one typed. Its first letter never does. */
type IsAlike = (word: string, typed: string) => boolean;

/** Sentences that hold only some of the words come after all those that hold every word. */
const LENIENT_SCORE = 1_000_000;
const SENTENCE_END = /(?<=[.!?…。！？])\s*/u;
/** Written without blanks: where a word begins depends on what stands around it. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;

/** Finds the sentences of one book. */
export class BookSearchEngine {
  readonly #sentences: readonly SearchedSentence[];
  readonly #words: readonly string[];
  readonly #index: WordIndex;
  readonly #tokenize: (text: string) => string[];

  constructor(language: string, sentences: readonly SearchedSentence[], index: WordIndex) {
    this.#tokenize = searchTokenizer(language);
    this.#sentences = sentences;
    this.#words = index.words.split("\n");
    this.#index = index;
  }

  /** The best first. */
  search(query: string, limit: number): SearchHit[] {
    const typed = this.#tokenize(query);
    const { withAll, withSome } = this.#withWords(typed, beginsWith);
    let strict = typed.length > 1 ? withAll.slice(0, limit) : [];
    if (strict.length === 0) strict = this.#withWholeSentence(query, limit);
    if (strict.length === 0 && UNSPACED.test(query)) strict = this.#withText(query, limit);
    const isStrict = new Set(strict);
    let found = firstOfEach([strict, withAll, withSome], limit);
    if (found.length < limit) {
      const nearly = this.#withWords(typed, isNearly);
      found = firstOfEach([found, nearly.withAll, nearly.withSome], limit);
    }
    return found.map((sentenceIdx, rank) => ({
      ...(this.#sentences[sentenceIdx] as SearchedSentence),
      sentenceIdx,
      score: isStrict.has(sentenceIdx) ? rank : LENIENT_SCORE + rank,
    }));
  }

  /** For a query of several sentences. */
  #withWholeSentence(query: string, limit: number): number[] {
    const parts = query.split(SENTENCE_END).map((part) => this.#tokenize(part));
    const found = parts.filter((typed) => typed.length > 1).map((typed) => this.#withWords(typed, beginsWith).withAll);
    return firstOfEach(found, limit);
  }

  #withText(query: string, limit: number): number[] {
    const found: number[] = [];
    for (const [sentenceIdx, { displayText }] of this.#sentences.entries()) {
      if (found.length === limit) break;
      if (displayText.includes(query)) found.push(sentenceIdx);
    }
    return found;
  }

  /** Those with more of the words come first, and of these the ones that have them early. */
  #withWords(typed: readonly string[], isAlike: IsAlike): { withAll: number[]; withSome: number[] } {
    const wanted = new Set(typed);
    const sentenceCount = this.#sentences.length;
    const missing = new Uint16Array(sentenceCount).fill(wanted.size);
    const latest = new Uint8Array(sentenceCount);
    for (const word of wanted) {
      const earliest = this.#earliestSteps(word, isAlike);
      for (let at = 0; at < sentenceCount; at += 1) {
        const step = earliest[at] as number;
        if (step === STEPS) continue;
        missing[at] = (missing[at] as number) - 1;
        if (step > (latest[at] as number)) latest[at] = step;
      }
    }
    const byRank = Array.from({ length: wanted.size * STEPS }, (): number[] => []);
    for (let at = 0; at < sentenceCount; at += 1) {
      byRank[(missing[at] as number) * STEPS + (latest[at] as number)]?.push(at);
    }
    return { withAll: byRank.slice(0, STEPS).flat(), withSome: byRank.slice(STEPS).flat() };
  }

  /** For each sentence where the first word like the one typed stands in it; `STEPS` where there is none. */
  #earliestSteps(typed: string, isAlike: IsAlike): Uint8Array {
    const steps = new Uint8Array(this.#sentences.length).fill(STEPS);
    const { ends, places } = this.#index;
    const words = this.#words;
    const letter = typed.charAt(0);
    const first = firstIndexWhere(words.length, (at) => (words[at] as string) >= letter);
    for (let at = first; words[at]?.startsWith(letter); at += 1) {
      if (!isAlike(words[at] as string, typed)) continue;
      const end = ends[at] as number;
      for (let next = ends[at - 1] ?? 0; next < end; next += 1) {
        const place = places[next] as number;
        const sentenceIdx = sentenceOf(place);
        if (stepIn(place) < (steps[sentenceIdx] as number)) steps[sentenceIdx] = stepIn(place);
      }
    }
    return steps;
  }
}

const beginsWith: IsAlike = (word, typed) => word.startsWith(typed);

/** With two letters in the wrong order, or one left out. */
const isNearly: IsAlike = (word, typed) => {
  if (word.length !== typed.length && word.length !== typed.length + 1) return false;
  let at = 0;
  while (at < typed.length && word[at] === typed[at]) at += 1;
  if (word.length > typed.length) return word.slice(at + 1) === typed.slice(at);
  return word[at] === typed[at + 1] && word[at + 1] === typed[at] && word.slice(at + 2) === typed.slice(at + 2);
};

function firstOfEach(lists: readonly number[][], limit: number): number[] {
  return [...new Set(lists.flatMap((list) => list.slice(0, limit)))].slice(0, limit);
}

/*
 * Answers word lookups by scanning sentences instead of reading an index. Each lookup first
 * narrows the sentences with a pattern over their folded text, then tests the terms of those that
 * are left. Folded texts and terms are kept, so later lookups reuse them.
 */
import { type RankedSentences, rankOf, type WordLists } from "./SentenceLists.ts";
import { hasOneMore, traceOf, withSwappedLetters } from "./spellings.ts";
import { foldText, searchTokenizer } from "./tokenizeForSearch.ts";
import { type WordIndex, WordIndexer } from "./wordIndex.ts";

interface ShownSentence {
  displayText: string;
}

/** Finds what an index of the text would find. It looks through the whole text for each word, but is ready at once. */
export class UnindexedText implements WordLists {
  readonly #language: string;
  readonly #sentences: readonly ShownSentence[];
  readonly #tokenize: (texts: readonly string[]) => string[][];
  /** As terms are compared. */
  #folded: string[] | undefined;
  /** Of the sentences that have been looked at more closely. */
  readonly #terms = new Map<number, string[]>();

  constructor(language: string, sentences: readonly ShownSentence[]) {
    this.#language = language;
    this.#sentences = sentences;
    this.#tokenize = searchTokenizer(language);
  }

  index(): WordIndex {
    const indexer = new WordIndexer(this.#language);
    indexer.add(this.#sentences);
    return indexer.finish();
  }

  withBeginning(beginning: string): RankedSentences | undefined {
    return this.#rank(beginning, (term) => term.startsWith(beginning));
  }

  withMisspelt(word: string): RankedSentences | undefined {
    const spellings = new Set([word, ...withSwappedLetters(word)]);
    return this.#rank(word, (term) => spellings.has(term) || hasOneMore(term, word));
  }

  #rank(word: string, isMeant: (term: string) => boolean): RankedSentences | undefined {
    const ranked: RankedSentences = [];
    for (const [sentence, terms] of this.#sentencesThatMayHold(word)) {
      // The first term that fits decides the rank, and the sentence is listed just once however
      // many others fit.
      const place = terms.findIndex(isMeant);
      if (place < 0) continue;
      // The sixth of 20 terms has place 5 and gets rank floor(8 / 20 * 5 + 1) = 3. Ranks below it
      // that no sentence has stay holes in the array.
      const rank = rankOf(place, terms.length);
      ranked[rank] ??= [];
      ranked[rank].push(sentence);
    }
    return ranked.length > 0 ? ranked : undefined;
  }

  #sentencesThatMayHold(word: string): [number, string[]][] {
    this.#folded ??= this.#sentences.map(({ displayText }) => foldText(displayText));
    const trace = traceOf(word);
    // This is only a first sieve: a sentence that passes may still have no fitting term, and
    // `#rank` then skips it. One that fails is not tokenized for this word, so the pattern must
    // not be stricter than the term tests.
    const found = [...this.#folded.keys()].filter((at) => trace.test(this.#folded?.[at] as string));
    const unknown = found.filter((at) => !this.#terms.has(at));
    const texts = unknown.map((at) => (this.#sentences[at] as ShownSentence).displayText);
    // Answers come in the order of `texts`, so `unknown` leads back to the sentence: with 3, 7 and
    // 9 found and 7 known already, answer 1 belongs to sentence 9.
    for (const [at, terms] of this.#tokenize(texts).entries()) this.#terms.set(unknown[at] as number, terms);
    return found.map((at) => [at, this.#terms.get(at) as string[]]);
  }
}

import { type RankedSentences, SentenceLists, traceOf, type WordLists } from "./SentenceLists.ts";
import { foldText } from "./tokenizeForSearch.ts";
import { type WordIndex, WordIndexer } from "./wordIndex.ts";

interface ShownSentence {
  displayText: string;
}

const NOTHING: ShownSentence = { displayText: "" };
/** Surely one word, whatever the language. */
const PLAIN_WORD = /(?<=^| )[A-Za-z]+(?=[,.;!?]?(?: |$))/g;

/** Finds what an index of the text would find. It looks through the whole text for each word, but is ready at once. */
export class UnindexedText implements WordLists {
  readonly #language: string;
  readonly #sentences: readonly ShownSentence[];
  #folded: string[] | undefined;
  /** By the words that have been asked for. */
  readonly #lists = new Map<string, SentenceLists>();
  #ofAllWords: SentenceLists | undefined;
  #index: WordIndex | undefined;
  /** So many characters may be indexed for single words. After that it pays to index the whole text. */
  #charsLeft: number;

  constructor(language: string, sentences: readonly ShownSentence[]) {
    this.#language = language;
    this.#sentences = sentences;
    this.#charsLeft = lengthOf(sentences);
  }

  withBeginning(word: string): RankedSentences | undefined {
    return this.#listsOf(word).withBeginning(word);
  }

  withMisspelt(word: string): RankedSentences | undefined {
    return this.#listsOf(word).withMisspelt(word);
  }

  index(): WordIndex {
    this.#index ??= this.#indexOf(this.#sentences);
    return this.#index;
  }

  #listsOf(word: string): SentenceLists {
    const known = this.#ofAllWords ?? this.#lists.get(word);
    if (known) return known;
    const sentences = this.#sentencesFor(word);
    this.#charsLeft -= lengthOf(sentences);
    if (this.#charsLeft < 0) {
      this.#ofAllWords = new SentenceLists(this.index());
      return this.#ofAllWords;
    }
    const lists = new SentenceLists(this.#indexOf(sentences));
    this.#lists.set(word, lists);
    return lists;
  }

  /** Only those that may hold it, with one and the same word in the place of most others: that is indexed in no time. */
  #sentencesFor(word: string): ShownSentence[] {
    this.#folded ??= this.#sentences.map(({ displayText }) => foldText(displayText));
    const trace = traceOf(word);
    const initial = word.charAt(0);
    const other = initial === "a" ? "b" : "a";
    const keepSimilar = (found: string) => (found.charAt(0).toLowerCase() === initial ? found : other);
    return this.#folded.map((folded, at) => {
      if (!trace.test(folded)) return NOTHING;
      return { displayText: (this.#sentences[at] as ShownSentence).displayText.replace(PLAIN_WORD, keepSimilar) };
    });
  }

  #indexOf(sentences: readonly ShownSentence[]): WordIndex {
    const indexer = new WordIndexer(this.#language);
    indexer.add(sentences);
    return indexer.finish();
  }
}

function lengthOf(sentences: readonly ShownSentence[]): number {
  return sentences.reduce((length, { displayText }) => length + displayText.length, 0);
}

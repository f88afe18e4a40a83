import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import { BookSearchEngine, type IndexedSentence } from "./BookSearchEngine.ts";
import { type IndexPart, indexOf, partsOf } from "./indexParts.ts";
import { rankHits } from "./rankHits.ts";
import { type SearchIndexAnswers, type SearchIndexRequest, unpackSentences } from "./searchIndexMessages.ts";
import { type WordIndex, WordIndexer } from "./wordIndex.ts";

/** Makes the index of one text, and searches with one, for the worker. */
export class SearchIndexCore {
  #language = "";
  #sentences: IndexedSentence[] = [];
  #indexer: WordIndexer | undefined;
  #engine: BookSearchEngine | undefined;
  #stored: IndexPart[] = [];
  /** Of a new index, each made when it is asked for. */
  #parts: Iterator<IndexPart, undefined> | undefined;

  handle(request: SearchIndexRequest): SearchIndexAnswers[keyof SearchIndexAnswers] {
    switch (request.kind) {
      case "open":
        this.#language = request.language;
        this.#sentences = [];
        this.#indexer = undefined;
        this.#stored = [];
        return null;
      case "text":
        for (const sentence of unpackSentences(request, this.#sentences.length)) this.#sentences.push(sentence);
        if (request.isNew) this.#indexNewSentences();
        return null;
      case "index": {
        const words = this.#indexNewSentences().finish();
        this.#indexer = undefined;
        this.#parts = partsOf(words);
        this.#searchWith(words);
        return null;
      }
      case "export":
        return this.#parts?.next().value ?? null;
      case "import":
        if (request.part) this.#stored.push(request.part);
        else this.#searchWith(indexOf(this.#stored.splice(0), this.#sentences.length));
        return null;
      case "search":
        return this.#search(request.query, request.maxHits);
    }
  }

  #indexNewSentences(): WordIndexer {
    this.#indexer ??= new WordIndexer(this.#language);
    this.#indexer.add(this.#sentences.slice(this.#indexer.sentenceCount));
    return this.#indexer;
  }

  #searchWith(words: WordIndex): void {
    this.#engine = new BookSearchEngine(this.#language, this.#sentences, words);
  }

  #search(query: string, maxHits: number): SearchIndexAnswers["search"] {
    // The book has its typographic signs folded, so the query needs it too.
    const shown = sanitizeSentence(query.trim()).displayText;
    return this.#engine && shown ? rankHits(this.#engine.search(shown, maxHits), shown) : [];
  }
}

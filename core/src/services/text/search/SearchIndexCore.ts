import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import { BookSearchEngine } from "./BookSearchEngine.ts";
import { indexSections, type SectionPart } from "./indexSections.ts";
import { rankHits } from "./rankHits.ts";
import {
  type IndexedText,
  type SearchIndexAnswers,
  type SearchIndexRequest,
  unpackSentences,
} from "./searchIndexMessages.ts";

/** Makes the index of one text, and searches with one, for the worker. */
export class SearchIndexCore {
  #engine: BookSearchEngine | undefined;
  /** Of a new index, each made when it is asked for. */
  #parts: Iterator<SectionPart, undefined> | undefined;

  handle(request: SearchIndexRequest): SearchIndexAnswers[keyof SearchIndexAnswers] {
    switch (request.kind) {
      case "open":
        this.#open(request);
        return null;
      case "export":
        return this.#parts?.next().value ?? null;
      case "import":
        this.#engine?.import(request.part);
        return null;
      case "search":
        return this.#search(request.query, request.maxHits);
    }
  }

  #open(text: IndexedText): void {
    const sentences = unpackSentences(text);
    this.#engine = new BookSearchEngine(text.language, sentences);
    this.#parts = indexSections(text.language, sentences);
  }

  #search(query: string, maxHits: number): SearchIndexAnswers["search"] {
    // The book has its typographic signs folded, so the query needs it too.
    const shown = sanitizeSentence(query.trim()).displayText;
    return this.#engine && shown ? rankHits(this.#engine.search(shown, maxHits), shown) : [];
  }
}

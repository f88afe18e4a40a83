/*
 * Answers requests one after another and keeps a single engine between them. A new text gets an
 * engine that scans it, and an index, whether built from that text or imported from stored parts,
 * replaces that engine. Searches go to whichever engine is there at the time.
 */
import { BookSearchEngine } from "./BookSearchEngine.ts";
import { indexOf, partsOf } from "./indexParts.ts";
import { rankHits } from "./rankHits.ts";
import { SentenceLists } from "./SentenceLists.ts";
import { type SearchIndexAnswers, type SearchIndexRequest, unpackSentences } from "./searchIndexMessages.ts";
import { UnindexedText } from "./UnindexedText.ts";
import type { WordIndex } from "./wordIndex.ts";

/** Searches one text, with its index or while it has none, for the worker. */
export class SearchIndexCore {
  #language = "";
  #text: UnindexedText | undefined;
  #engine: BookSearchEngine | undefined;

  handle(request: SearchIndexRequest): SearchIndexAnswers[keyof SearchIndexAnswers] {
    switch (request.kind) {
      case "text":
        this.#language = request.language;
        this.#text = new UnindexedText(request.language, unpackSentences(request));
        this.#engine = new BookSearchEngine(request.language, this.#text);
        return null;
      case "index": {
        if (!this.#text) throw new Error("there is no text");
        const words = this.#text.index();
        // The text is dropped once its index exists, so a second "index" request without a new
        // text throws.
        this.#text = undefined;
        this.#searchWith(words);
        // `indexOf` checks the parts against this count when they are read back, so it has to be
        // kept with them.
        return { parts: [...partsOf(words)], sentenceCount: words.sentenceEnds.length };
      }
      case "import":
        this.#language = request.language;
        this.#searchWith(indexOf(request.parts, request.sentenceCount));
        return null;
      case "search": {
        const { query, withQuery, maxHits } = request;
        // Before a text or an index has come, a search finds nothing instead of failing.
        return this.#engine ? rankHits(this.#engine.search(query, withQuery, maxHits)) : [];
      }
    }
  }

  #searchWith(words: WordIndex): void {
    this.#engine = new BookSearchEngine(this.#language, new SentenceLists(words));
  }
}

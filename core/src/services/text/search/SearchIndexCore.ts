import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import { BookSearchEngine, type SearchSections } from "./BookSearchEngine.ts";
import { type FoundSentence, rankHits } from "./rankHits.ts";
import {
  type IndexedText,
  type SearchIndexAnswers,
  type SearchIndexRequest,
  type SectionPart,
  unpackSentences,
} from "./searchIndexMessages.ts";

/** The page takes a message, or a row of the database, in one go. */
const PART_CHARS = 250_000;

/** Holds the index of one text, for the worker. */
export class SearchIndexCore {
  #engine: BookSearchEngine | undefined;
  /** What is left to be exported. */
  #parts: Iterator<SectionPart> | undefined;

  handle(request: SearchIndexRequest): SearchIndexAnswers[keyof SearchIndexAnswers] {
    switch (request.kind) {
      case "build":
        return this.build(request);
      case "restore":
        return this.restore(request, request.parts);
      case "export":
        return this.export();
      case "search":
        return this.search(request.query, request.maxHits);
    }
  }

  build(text: IndexedText): null {
    const engine = new BookSearchEngine(text.language, unpackSentences(text));
    this.#parts = partsOf(engine.build());
    this.#engine = engine;
    return null;
  }

  restore(text: IndexedText, parts: readonly SectionPart[]): null {
    const engine = new BookSearchEngine(text.language, unpackSentences(text));
    const sections: SearchSections = {};
    for (const { section, data } of parts) sections[section] = (sections[section] ?? "") + data;
    engine.importSections(sections);
    this.#engine = engine;
    return null;
  }

  export(): SectionPart | null {
    const next = this.#parts?.next();
    if (next?.value) return next.value;
    this.#parts = undefined;
    return null;
  }

  search(query: string, maxHits: number): FoundSentence[] {
    // The book has its typographic signs folded, so the query needs it too.
    const shown = sanitizeSentence(query.trim()).displayText;
    return this.#engine && shown ? rankHits(this.#engine.search(shown, maxHits), shown) : [];
  }
}

function* partsOf(sections: SearchSections): Generator<SectionPart, undefined> {
  for (const [section, data] of Object.entries(sections)) {
    for (let start = 0; start < data.length; start += PART_CHARS) {
      yield { section, data: data.slice(start, start + PART_CHARS) };
    }
  }
}

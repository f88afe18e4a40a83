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

/** Holds the index of one text at a time, for the worker. */
export class SearchIndexCore {
  /** Null when the text was given up for another one. */
  #engine: Promise<BookSearchEngine | null> = Promise.resolve(null);
  #newest = {};
  /** What is left to be exported. */
  #parts: Iterator<SectionPart> | undefined;

  handle(request: SearchIndexRequest): Promise<SearchIndexAnswers[keyof SearchIndexAnswers]> {
    switch (request.kind) {
      case "build":
        return this.build(request);
      case "restore":
        return this.restore(request, request.parts);
      case "export":
        return Promise.resolve(this.export());
      case "search":
        return this.search(request.query, request.maxHits);
      case "evict":
        this.#takeOver(async () => null);
        return Promise.resolve(null);
    }
  }

  async build(text: IndexedText): Promise<true | null> {
    const built = await this.#takeOver(async (isNewest) => {
      const engine = new BookSearchEngine(text.language, unpackSentences(text));
      const work = engine.build();
      for (let step = work.next(); ; step = work.next()) {
        if (step.done) {
          this.#parts = partsOf(step.value);
          return engine;
        }
        await nextTask();
        if (!isNewest()) return null;
      }
    });
    return built && true;
  }

  async restore(text: IndexedText, parts: readonly SectionPart[]): Promise<true | null> {
    const restored = await this.#takeOver(async () => {
      const engine = new BookSearchEngine(text.language, unpackSentences(text));
      const sections: SearchSections = {};
      for (const { section, data } of parts) sections[section] = (sections[section] ?? "") + data;
      engine.importSections(sections);
      return engine;
    });
    return restored && true;
  }

  export(): SectionPart | null {
    const next = this.#parts?.next();
    if (next?.value) return next.value;
    this.#parts = undefined;
    return null;
  }

  /** Waits for an index that is being built. */
  async search(query: string, maxHits: number): Promise<FoundSentence[] | null> {
    const engine = await this.#engine;
    // The book has its typographic signs folded, so the query needs it too.
    const shown = sanitizeSentence(query.trim()).displayText;
    return engine && (shown ? rankHits(engine.search(shown, maxHits), shown) : []);
  }

  #takeOver(make: (isNewest: () => boolean) => Promise<BookSearchEngine | null>): Promise<BookSearchEngine | null> {
    const mine = {};
    this.#newest = mine;
    this.#parts = undefined;
    const making = make(() => this.#newest === mine);
    // Whoever asked for the index hears why there is none.
    this.#engine = making.catch(() => null);
    return making;
  }
}

function* partsOf(sections: SearchSections): Generator<SectionPart, undefined> {
  for (const [section, data] of Object.entries(sections)) {
    for (let start = 0; start < data.length; start += PART_CHARS) {
      yield { section, data: data.slice(start, start + PART_CHARS) };
    }
  }
}

/** Lets the messages in that have arrived meanwhile. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 0));
}

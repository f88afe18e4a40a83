import { sanitizeSentence } from "../sentences/sanitizeSentence.ts";
import { BookSearchEngine, type SearchSections } from "./BookSearchEngine.ts";
import { type FoundSentence, rankHits } from "./rankHits.ts";
import type { IndexedText, SearchIndexAnswers, SearchIndexRequest } from "./searchIndexMessages.ts";

/** Holds the index of one text at a time, for the worker. */
export class SearchIndexCore {
  /** Null when the text was given up for another one. */
  #engine: Promise<BookSearchEngine | null> = Promise.resolve(null);
  #newest = {};

  handle(request: SearchIndexRequest): Promise<SearchIndexAnswers[keyof SearchIndexAnswers]> {
    switch (request.kind) {
      case "build":
        return this.build(request);
      case "restore":
        return this.restore(request, request.sections);
      case "search":
        return this.search(request.query, request.maxHits);
      case "evict":
        this.#takeOver(async () => null);
        return Promise.resolve(null);
    }
  }

  async build({ language, sentences }: IndexedText): Promise<SearchSections | null> {
    let sections: SearchSections | null = null;
    await this.#takeOver(async (isNewest) => {
      const engine = new BookSearchEngine(language, sentences);
      const work = engine.build();
      for (let step = work.next(); ; step = work.next()) {
        if (step.done) {
          sections = step.value;
          return engine;
        }
        await nextTask();
        if (!isNewest()) return null;
      }
    });
    return sections;
  }

  async restore({ language, sentences }: IndexedText, sections: SearchSections): Promise<true | null> {
    const engine = await this.#takeOver(async () => {
      const restored = new BookSearchEngine(language, sentences);
      restored.importSections(sections);
      return restored;
    });
    return engine && true;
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
    const making = make(() => this.#newest === mine);
    // Whoever asked for the index hears why there is none.
    this.#engine = making.catch(() => null);
    return making;
  }
}

/** Lets the messages in that have arrived meanwhile. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 0));
}

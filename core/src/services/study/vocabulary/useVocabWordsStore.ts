import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getVocabularyRepository } from "#core/data/repositories.ts";
import type { ListedWord } from "#core/data/vocabulary/mirroredVocabulary.ts";
import { withChangesSince } from "#core/reader/withChangesSince.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";

interface VocabWordsState {
  /** Whether the home screen lists the books with words, or the words themselves. */
  view: "books" | "words";
  /** All words of the reader. */
  entries: ListedWord[];
  loading: boolean;
  /** Switching to the words also loads them. */
  setView(view: VocabWordsState["view"]): void;
  load(): Promise<void>;
  remove(id: string): Promise<void>;
}

const nothing: Pick<VocabWordsState, "view" | "entries" | "loading"> = { view: "books", entries: [], loading: false };

/** Another object for each person, so that an answer for the last one isn't shown to the next. */
let person = {};

export const useVocabWordsStore = create<VocabWordsState>((set, get) => ({
  ...nothing,
  setView(view) {
    set({ view });
    if (view === "words") void get().load();
  },
  async load() {
    const asking = person;
    let before = get().entries;
    set({ loading: true });
    try {
      const { entries } = await getVocabularyRepository().listAll((newest) => {
        if (asking !== person || get().entries.length > 0) return;
        before = newest;
        set({ entries: newest });
      });
      // Words that were removed meanwhile don't come back.
      if (asking === person) set({ entries: withChangesSince(before, entries, get().entries) });
    } catch (error) {
      clientLogger.report.error("[vocabWords] listAll failed", error);
    }
    if (asking === person) set({ loading: false });
  },
  async remove(id) {
    try {
      await getVocabularyRepository().deleteById(id);
      set(({ entries }) => ({ entries: entries.filter((entry) => entry.id !== id) }));
    } catch (error) {
      clientLogger.report.error("[vocabWords] delete failed", error);
    }
  },
}));

onPersonLeaves({
  forget() {
    person = {};
    useVocabWordsStore.setState(nothing);
  },
});

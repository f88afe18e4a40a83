import { create } from "zustand";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import type { TocDraftEntry } from "#core/text/chapters/tocResolution.ts";
import { nestTocEntry } from "./tocDraft.ts";

interface TocEditState {
  editMode: boolean;
  isSaving: boolean;
  /** The chapters as the reader is changing them. */
  draft: TocDraftEntry[];
  /** The chapters as they are stored. */
  base: TocDraftEntry[];
  enter(seed: TocDraftEntry[]): void;
  /** Adds a chapter. It replaces another one that begins at the same place. */
  addFromSelection(rawStart: number, title: string): void;
  removeEntry(key: string): void;
  renameEntry(key: string, title: string): void;
  nestEntry(key: string, delta: number): void;
  /** Hides or shows a detected chapter, which can't be removed. */
  toggleHidden(key: string): void;
  /** Notes that an entry has been stored as it is now, or deleted (null). */
  noteSaved(key: string, entry: TocDraftEntry | null): void;
  reset(): void;
}

const closed = { editMode: false, isSaving: false, draft: [], base: [] };

export const useTocEditStore = create<TocEditState>((set) => {
  const change = (key: string, patch: (entry: TocDraftEntry) => Partial<TocDraftEntry>) =>
    set(({ draft }) => ({ draft: draft.map((entry) => (entry.key === key ? { ...entry, ...patch(entry) } : entry)) }));
  return {
    ...closed,
    enter: (seed) => set({ editMode: true, draft: seed, base: seed }),
    addFromSelection: (rawStart, title) =>
      set(({ draft }) => ({
        draft: [
          ...draft.filter((entry) => entry.rawStart !== rawStart),
          { key: `new_${rawStart}`, persistedId: null, rawStart, title, level: 1, auto: false, hidden: false },
        ],
      })),
    removeEntry: (key) => set(({ draft }) => ({ draft: draft.filter((entry) => entry.key !== key) })),
    renameEntry: (key, title) => change(key, () => ({ title })),
    nestEntry: (key, delta) => set(({ draft }) => ({ draft: nestTocEntry(draft, key, delta) })),
    toggleHidden: (key) => change(key, ({ auto, hidden }) => ({ hidden: auto && !hidden })),
    noteSaved: (key, entry) =>
      set(({ base, draft }) => ({
        base: [...base.filter((it) => it.key !== key), ...(entry ? [entry] : [])],
        draft: draft.map((it) => (it.key === key && entry ? { ...it, persistedId: entry.persistedId } : it)),
      })),
    reset: () => set(closed),
  };
});

onPersonLeaves({ forget: () => useTocEditStore.getState().reset() });

import { create } from "zustand";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark, StrokeSet } from "#core/data/backend/records/ink.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import { useInteractionModeStore } from "../useInteractionModeStore.ts";
import { withChangesSince } from "../withChangesSince.ts";
import { deleteInkMark, fetchInkMarks, type InkSaveError, putInkMark } from "./inkOps.ts";
import type { InkPoint } from "./strokes.ts";

export type SaveResult = "ok" | InkSaveError;

interface InkState {
  /** The book whose marks are here. */
  bookId: string | null;
  marks: readonly InkMark[];
  /** The mark that is being edited, and the point of the window at which it was tapped. */
  selectedId: string | null;
  tappedAt: InkPoint | null;
  /** The last deleted mark, as long as the deletion can be undone. */
  deleted: InkMark | null;
  /** The mark whose handwritten note is open, and the window box that the note stands beside. */
  padId: string | null;
  padAnchor: Rect | null;
  /** What was written in that note and couldn't be saved. */
  unsavedPad: StrokeSet | null;
}

interface InkActions {
  load(bookId: string): Promise<void>;
  addMark(mark: InkMark): Promise<boolean>;
  /** Closes the pad at once. It comes back with what was written if that can't be saved. */
  savePad(id: string, pad: StrokeSet | null): Promise<SaveResult>;
  setRange(id: string, range: Pick<InkMark, "rawStart" | "rawEnd" | "exact">): Promise<boolean>;
  recolor(id: string, color: string): Promise<boolean>;
  removeMark(id: string): Promise<boolean>;
  undoDelete(): Promise<boolean>;
  select(id: string | null, at?: InkPoint | null): void;
  openPad(id: string, anchor: Rect): void;
  closePad(): void;
}

const nothingSelected = { selectedId: null, tappedAt: null, deleted: null };
const noPad = { padId: null, padAnchor: null, unsavedPad: null };
const noInk: InkState = { bookId: null, marks: [], ...nothingSelected, ...noPad };

/** The ink of the open book. Every change shows at once and is taken back when it can't be saved. */
export const useInkStore = create<InkState & InkActions>((set, get) => {
  /**
   * Replaces a mark by what came of saving it. A mark that was changed again since is left alone: that change is saved
   * by itself.
   */
  const settle = (sent: InkMark, settled: InkMark | null) =>
    set(({ marks }) => ({ marks: marks.flatMap((mark) => (mark !== sent ? mark : (settled ?? []))) }));

  /** The last saved version of each mark that is still being saved. */
  const savedVersions = new WeakMap<InkMark, InkMark>();

  const save = async (mark: InkMark, previous: InkMark | null): Promise<SaveResult> => {
    const answer = await putInkMark(mark, savedVersions.get(mark));
    settle(mark, "mark" in answer ? answer.mark : previous);
    return "mark" in answer ? "ok" : answer.error;
  };

  const append = async (mark: InkMark): Promise<boolean> => {
    set(({ marks }) => ({ marks: [...marks, mark] }));
    return (await save(mark, null)) === "ok";
  };

  const patch = async (id: string, fields: Partial<InkMark>): Promise<SaveResult> => {
    const previous = get().marks.find((mark) => mark.id === id);
    if (!previous) return "failed";
    const next = { ...previous, ...fields };
    savedVersions.set(next, savedVersions.get(previous) ?? previous);
    settle(previous, next);
    return save(next, previous);
  };

  return {
    ...noInk,
    async load(bookId) {
      // A book that is opened again shows its former marks until the list has come.
      if (get().bookId !== bookId) set({ ...noInk, bookId });
      const { marks: before } = get();
      const loaded = await fetchInkMarks(bookId);
      if (!loaded || get().bookId !== bookId) return;
      const { marks, padId } = get();
      // The mark whose note is being written stays as it was when the writing began.
      const untouched = before.filter(({ id }) => id !== padId);
      set({ marks: withChangesSince(untouched, loaded, marks) });
    },
    addMark(mark) {
      set({ selectedId: mark.id, tappedAt: null, deleted: null });
      return append(mark);
    },
    async savePad(id, pad) {
      const { bookId, padId, padAnchor } = get();
      if (padId === id) set(noPad);
      const result = await patch(id, { pad });
      const isFree = get().bookId === bookId && get().padId === null;
      if (result !== "ok" && padId === id && isFree) set({ padId, padAnchor, unsavedPad: pad });
      return result;
    },
    setRange: async (id, { rawStart, rawEnd, exact }) => (await patch(id, { rawStart, rawEnd, exact })) === "ok",
    recolor: async (id, color) => (await patch(id, { color })) === "ok",
    async removeMark(id) {
      const { marks, selectedId, padId } = get();
      const mark = marks.find((candidate) => candidate.id === id);
      if (!mark) return false;
      settle(mark, null);
      set({ deleted: mark, ...(selectedId === id && { selectedId: null }), ...(padId === id && noPad) });
      if (await deleteInkMark(id)) return true;
      set(({ marks, deleted }) => ({
        marks: marks.some((candidate) => candidate.id === id) ? marks : [...marks, mark],
        deleted: deleted === mark ? null : deleted,
      }));
      return false;
    },
    async undoDelete() {
      const { deleted } = get();
      if (!deleted) return false;
      set({ deleted: null });
      return append(deleted);
    },
    select(id, at = null) {
      clientLogger.info("[ink] select", { id, at });
      set({ selectedId: id, tappedAt: at, deleted: null });
    },
    openPad: (padId, padAnchor) => set({ ...noPad, padId, padAnchor, selectedId: null, deleted: null }),
    closePad: () => set(noPad),
  };
});

useInteractionModeStore.subscribe(({ mode }, before) => {
  if (mode !== "ink" && before.mode === "ink") useInkStore.setState(nothingSelected);
});

onPersonLeaves({ forget: () => useInkStore.setState(noInk) });

import { create } from "zustand";
import { analytics } from "#core/base/analytics/analytics.ts";
import { ParagraphFixSave } from "#core/base/analytics/analyticsEvents.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { keptForNextStart } from "#core/session/keptForNextStart.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { paragraphText, placeInParagraph } from "#core/text/overrides/applyParagraphOverrides.ts";
import {
  deleteParagraphOverride,
  readOriginalText,
  upsertParagraphOverride,
} from "#core/text/overrides/paragraphOverrides.ts";
import type { Passage, ReaderState } from "../readerState.ts";
import { showReaderToast } from "../showReaderToast.ts";
import { useReaderStore } from "../useReaderStore.ts";

/** How long the notice of a correction is shown at least, so that it can be read. */
const FIX_TOAST_HOLD_MS = 2200;

export interface ParagraphFix {
  bookId: string;
  paragraphIdx: number;
  /** The text as it is being corrected. */
  text: string;
  /** The text before the first correction. */
  originalText: string;
  /** The mistake: what was selected of the text when it was opened. */
  selected?: { start: number; end: number };
}

interface ParagraphFixState {
  fix: ParagraphFix | null;
  /** Corrections that were neither saved nor given up. Each goes on when its paragraph is opened again. */
  left: readonly ParagraphFix[];
  isSaving: boolean;
  /** True after a save, while the book gets its new pages. */
  isRebuilding: boolean;
  open(bookId: string, paragraphIdx: number, passage?: Passage): Promise<void>;
  setText(text: string): void;
  /** Brings the original text back into the editor. */
  revert(): void;
  /** Drops what was typed. */
  close(): void;
  leave(): void;
  save(): Promise<void>;
  /** Takes back the corrections of a paragraph. It may have no text left on the page by which it could be opened. */
  undo(bookId: string, paragraphIdx: number): Promise<void>;
}

/** The paragraph whose text is being corrected. */
export const useParagraphFixStore = create<ParagraphFixState>((set, get) => ({
  fix: null,
  left: [],
  isSaving: false,
  isRebuilding: false,
  async open(bookId, paragraphIdx, passage) {
    const fix = await openParagraphFix(bookId, paragraphIdx, passage);
    if (!fix) return;
    useReaderStore.getState().setSelectedWord(null);
    // Another correction may still be open, on a page that was left.
    get().leave();
    const left = [...unfinished.read(), ...get().left];
    unfinished.write([]);
    const begun = left.find((it) => isSameParagraph(it, fix));
    set({ fix: begun ? { ...fix, text: begun.text } : fix, left: left.filter((it) => it !== begun) });
  },
  setText: (text) => set(({ fix }) => ({ fix: fix && { ...fix, text } })),
  revert: () => set(({ fix }) => ({ fix: fix && { ...fix, text: fix.originalText } })),
  close: () => set({ fix: null }),
  leave: () => set(({ fix, left }) => ({ fix: null, left: fix ? [...left, fix] : left })),
  async save() {
    const { fix, isSaving } = get();
    if (!fix || isSaving) return;
    set({ isSaving: true });
    const isSaved = await saveParagraphFix(fix);
    set({ isSaving: false });
    if (!isSaved) {
      showReaderToast("toast.fixSaveFailed");
      return;
    }
    set({ fix: null });
    await rebuildPages(fix.bookId);
  },
  async undo(bookId, paragraphIdx) {
    if (await saveParagraphFix({ bookId, paragraphIdx, text: "", originalText: "" })) await rebuildPages(bookId);
    else showReaderToast("toast.fixSaveFailed");
  },
}));

/**
 * The unfinished corrections of an earlier window. This window takes them over when the first paragraph is opened in
 * it.
 */
const unfinished = keptForNextStart<readonly ParagraphFix[]>("corvane-unfinished-fixes", []);

function keepUnfinished(): void {
  useParagraphFixStore.getState().leave();
  const { left } = useParagraphFixStore.getState();
  if (left.length > 0) unfinished.write(left);
  useParagraphFixStore.setState({ left: [] });
}

/** Paragraphs are numbered anew with each layout, so the text has to be the same, too. */
const isSameParagraph = (a: ParagraphFix, b: ParagraphFix) =>
  a.bookId === b.bookId && a.paragraphIdx === b.paragraphIdx && a.originalText === b.originalText;

async function openParagraphFix(bookId: string, paragraphIdx: number, passage?: Passage): Promise<ParagraphFix | null> {
  // While the book is laid out, its sentences may still be those from before the last correction.
  await untilLaidOut();
  const { sentenceReader } = useReaderStore.getState();
  // The pages are ready a little before all sentences are stored.
  await sentenceReader?.awaitReady();
  const { book, sentenceReader: newest } = useReaderStore.getState();
  if (!sentenceReader || newest !== sentenceReader || book?.id !== bookId) return null;
  try {
    const sentences = await sentenceReader.getAllSentences();
    const text = paragraphText(sentences, paragraphIdx);
    if (!text) return null;
    const originalText = (await readOriginalText(bookId, paragraphIdx)) ?? text;
    const alreadyOverridden = originalText !== text;
    const lengths = { textLen: text.length, originalLen: originalText.length };
    clientLogger.info("[paragraphFix] open", { bookId, paragraphIdx, ...lengths, alreadyOverridden });
    const placeOf = (rawOffset: number) => placeInParagraph(sentences, paragraphIdx, rawOffset);
    const selected = passage && { start: placeOf(passage.rawStart), end: placeOf(passage.rawEnd) };
    return { bookId, paragraphIdx, text, originalText, selected };
  } catch (error) {
    clientLogger.report.error("[paragraphFix] open failed", error, { bookId, paragraphIdx });
    return null;
  }
}

async function untilLaidOut(): Promise<void> {
  if (!useReaderStore.getState().repaginating) return;
  await new Promise<void>((resolve) => {
    const stop = useReaderStore.subscribe(({ repaginating }) => {
      if (repaginating) return;
      stop();
      resolve();
    });
  });
}

async function saveParagraphFix({ bookId, paragraphIdx, text, originalText }: ParagraphFix): Promise<boolean> {
  const reverted = text === originalText;
  try {
    if (reverted) await deleteParagraphOverride(bookId, paragraphIdx);
    else await upsertParagraphOverride(bookId, paragraphIdx, text, originalText);
  } catch (error) {
    clientLogger.report.error("[paragraphFix] save failed", error, { bookId, paragraphIdx });
    return false;
  }
  clientLogger.info("[paragraphFix] saved", { bookId, paragraphIdx, textLen: text.length, reverted });
  analytics.track(ParagraphFixSave, { reverted });
  return true;
}

let latestRebuild: Promise<unknown> | undefined;

async function rebuildPages(bookId: string): Promise<void> {
  const { book, requestRepagination } = useReaderStore.getState();
  if (book?.id !== bookId) return;
  const holding = new Promise((resolve) => setTimeout(resolve, FIX_TOAST_HOLD_MS));
  const rebuild = Promise.all([requestRepagination?.(), holding]);
  latestRebuild = rebuild;
  useParagraphFixStore.setState({ isRebuilding: true });
  await rebuild;
  if (latestRebuild === rebuild) useParagraphFixStore.setState({ isRebuilding: false });
}

/** The number of the paragraph that is being corrected, if it is on the page. */
export function activeFixParagraph(): number | null {
  return paragraphOnPage(useParagraphFixStore.getState().fix, useReaderStore.getState());
}

export function useActiveFixParagraph(): number | null {
  const fix = useParagraphFixStore((state) => state.fix);
  return useReaderStore((state) => paragraphOnPage(fix, state));
}

function paragraphOnPage(fix: ParagraphFix | null, { book, currentPage }: ReaderState): number | null {
  if (!fix || fix.bookId !== book?.id) return null;
  const isOnPage = currentPage?.sentences.some(({ paragraphIdx }) => paragraphIdx === fix.paragraphIdx);
  return isOnPage ? fix.paragraphIdx : null;
}

globalThis.window?.addEventListener("pagehide", keepUnfinished);
onPersonLeaves({
  keep: keepUnfinished,
  forget: () => useParagraphFixStore.setState({ fix: null, left: [] }),
});

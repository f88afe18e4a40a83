/*
 * Turns changes of the reader's store into analytics events. A sitting starts when a book opens or
 * the page becomes visible again, gathers pages, lookups and marks in module state, and sends its
 * totals when the book changes or the page is hidden. An open word card is timed separately in
 * `card`, so it outlasts the end of a sitting. `watchReading` connects all this to the store,
 * while `noteWordMarked` is called from outside.
 */
import { analytics } from "./analytics.ts";
import { BookProgress, PanelView, ReaderSessionEnd, WordCardDismiss } from "./analyticsEvents.ts";

const THRESHOLDS = [10, 25, 50, 75, 100];

/** What the metrics read of the reader's store. */
export interface ReadingState {
  book: { id: string; language?: string | null } | null;
  currentPage: { pageNumber: number } | null;
  totalPages: number | null;
  selectedWord: unknown;
  activePanel: string;
}

interface ReadingStore {
  getState(): ReadingState;
  subscribe(listener: (state: ReadingState, before: ReadingState) => void): unknown;
}

let sitting: {
  language: string;
  startedAt: number;
  pages: Set<number>;
  lookups: number;
  marks: number;
  /**
   * Highest percentage reached so far; -1 until a page with a known total has been seen.
   */
  maxPct: number;
} | null = null;
let card: { openedAt: number; marked: boolean } | null = null;

function startSitting({ language }: NonNullable<ReadingState["book"]>): void {
  sitting = {
    language: language || "unknown",
    startedAt: Date.now(),
    pages: new Set(),
    lookups: 0,
    marks: 0,
    maxPct: -1,
  };
}

function endSitting(exit: "leave" | "hidden"): void {
  if (!sitting) return;
  const { language, startedAt, pages, lookups, marks } = sitting;
  // Cleared before tracking, so a second call finds no sitting and sends nothing.
  sitting = null;
  // Rounds to tenths of a minute: 90,000 ms / 6000 = 15, and 15 / 10 = 1.5.
  const minutes = Math.round((Date.now() - startedAt) / 6000) / 10;
  analytics.track(ReaderSessionEnd, { language, exit, pages: pages.size, minutes, lookups, marks });
}

function onPage(page: number, totalPages: number | null): void {
  if (!sitting) return;
  sitting.pages.add(page);
  // An unknown or zero total still counts the page, but leaves `maxPct` as it was.
  if (!totalPages) return;
  const { language, maxPct } = sitting;
  const pct = Math.min(100, Math.floor((page / totalPages) * 100));
  sitting.maxPct = Math.max(maxPct, pct);
  // The first page of a sitting is where the reader stopped last time, not progress.
  if (maxPct < 0) return;
  for (const threshold of THRESHOLDS) {
    // Fires for thresholds crossed by this step: from 20 to 52 percent sends 25 and 50. Paging
    // back sends nothing.
    if (maxPct < threshold && threshold <= pct) analytics.track(BookProgress, { pct: threshold, language });
  }
}

function onSelectedWord(now: unknown, before: unknown): void {
  if (now && !before) {
    card = { openedAt: Date.now(), marked: false };
    if (sitting) sitting.lookups++;
  } else if (!now && before && card) {
    analytics.track(WordCardDismiss, { marked: card.marked, dwell_ms: Date.now() - card.openedAt });
    card = null;
  }
}

/** To be called after each word that was put into the vocabulary. */
export function noteWordMarked(): void {
  if (card) card.marked = true;
  if (sitting) sitting.marks++;
}

export function watchReading(store: ReadingStore): void {
  store.subscribe((state, before) => {
    // The book is compared before the page, so the first page of a new book counts towards the new
    // sitting.
    if (state.book?.id !== before.book?.id) {
      endSitting("leave");
      if (state.book) startSitting(state.book);
    }
    const page = state.currentPage?.pageNumber;
    if (page !== undefined && page !== before.currentPage?.pageNumber) onPage(page, state.totalPages);
    if (state.selectedWord !== before.selectedWord) onSelectedWord(state.selectedWord, before.selectedWord);
    if (state.activePanel !== before.activePanel && state.activePanel !== "none") {
      analytics.track(PanelView, { panel: state.activePanel });
    }
  });
  document.addEventListener("visibilitychange", () => {
    const { book } = store.getState();
    if (document.visibilityState === "hidden") endSitting("hidden");
    else if (book && !sitting) startSitting(book);
  });
}

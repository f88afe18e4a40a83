import { create } from "zustand";
import { analytics } from "#core/base/analytics/analytics.ts";
import { RecallCheck, RecallStart } from "#core/base/analytics/analyticsEvents.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import { isExact, type RecallAnswer, type RecallContext } from "./recallItems.ts";

/** A covered text that is being answered. */
export interface RecallItem {
  id: string;
  text: string;
  /** Its display offset on the page, where the same word may stand twice. */
  start: number;
  context: RecallContext;
  /** Its first box in the window. */
  anchor: Rect;
}

type ByItem<T> = Readonly<Record<string, T>>;
type ByBook<T> = Readonly<Record<string, ByItem<T>>>;

interface RecallState {
  /** The book in recall; null when there is none. */
  bookId: string | null;
  /** The answers have been checked and everything lies open. */
  checking: boolean;
  /** Answers outlive the reader's screen, so that a round can be gone on with. */
  answers: ByBook<RecallAnswer>;
  /** The items that were uncovered one by one. */
  revealed: ByBook<boolean>;
  answering: RecallItem | null;
  /** The answer that is shown on the card of its word. */
  looking: { word: string; mine: string } | null;
  /** True after a check, until the first answer has been shown. */
  autoLook: boolean;
  /** The id of the item that is to be shown, and its place, since several items can have the same id. */
  lookId: string | null;
  lookStart: number | null;
}

interface RecallActions {
  begin(bookId: string): void;
  end(): void;
  /** Ends recall, and drops the round's answers if they were checked. */
  done(): void;
  check(): void;
  coverAgain(): void;
  openAnswer(item: RecallItem): void;
  closeAnswer(): void;
  /** Saves the answer that is being written; an empty text deletes it. */
  saveAnswer(text: string): void;
  /** Uncovers the item that was answered. */
  checkOne(text: string): void;
  toggleReveal(id: string): void;
  look(word: string, mine: string): void;
  lookDone(): void;
}

const nothingOpen = { checking: false, answering: null, looking: null, autoLook: false, lookId: null, lookStart: null };
const initial: RecallState = { bookId: null, answers: {}, revealed: {}, ...nothingOpen };
const nothing: ByItem<never> = {};

/** Testing oneself on the marks and words of a book. */
export const useRecallStore = create<RecallState & RecallActions>((set, get) => {
  const dropRound = () => {
    const { bookId, answers, revealed } = get();
    if (bookId) set({ answers: { ...answers, [bookId]: nothing }, revealed: { ...revealed, [bookId]: nothing } });
  };
  const reveal = (id: string, isRevealed: boolean) =>
    set(({ bookId, revealed }) =>
      bookId ? { revealed: { ...revealed, [bookId]: { ...revealed[bookId], [id]: isRevealed } } } : {},
    );

  return {
    ...initial,
    begin(bookId) {
      if (bookId === get().bookId) return;
      analytics.track(RecallStart);
      set({ ...nothingOpen, bookId });
    },
    end: () => set({ ...nothingOpen, bookId: null }),
    done() {
      if (get().checking) dropRound();
      get().end();
    },
    check() {
      const written = Object.values(recallAnswers(get()));
      analytics.track(RecallCheck, { answered: written.length, exact: written.filter(isExact).length });
      set({ checking: true, answering: null, autoLook: true });
    },
    coverAgain() {
      dropRound();
      set(nothingOpen);
    },
    openAnswer: (answering) => set({ answering }),
    closeAnswer: () => set({ answering: null }),
    saveAnswer(text) {
      const { bookId, answering, answers } = get();
      if (!bookId || !answering) return;
      const { [answering.id]: _, ...others } = answers[bookId] ?? nothing;
      const mine = text.trim();
      const written = mine ? { ...others, [answering.id]: { mine, target: answering.text } } : others;
      set({ answers: { ...answers, [bookId]: written }, answering: null });
    },
    checkOne(text) {
      const { answering, saveAnswer } = get();
      if (!answering) return;
      saveAnswer(text);
      reveal(answering.id, true);
      set({ lookId: answering.id, lookStart: answering.start });
    },
    toggleReveal: (id) => reveal(id, !recallRevealed(get())[id]),
    look: (word, mine) => set({ looking: { word, mine }, autoLook: false }),
    lookDone: () => set({ autoLook: false, lookId: null, lookStart: null }),
  };
});

/** The answers in the book that is in recall. */
export function recallAnswers({ bookId, answers }: RecallState): ByItem<RecallAnswer> {
  return (bookId && answers[bookId]) || nothing;
}

export function recallRevealed({ bookId, revealed }: RecallState): ByItem<boolean> {
  return (bookId && revealed[bookId]) || nothing;
}

onPersonLeaves({ forget: () => useRecallStore.setState(initial) });

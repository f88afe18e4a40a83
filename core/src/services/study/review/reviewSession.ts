import { createStore } from "zustand";
import { analytics } from "#core/base/analytics/analytics.ts";
import {
  ReviewAbandon,
  ReviewAnswer,
  ReviewAnswerFail,
  ReviewComplete,
  ReviewModeSwitch,
} from "#core/base/analytics/analyticsEvents.ts";
import { ioFailReason } from "#core/base/analytics/buckets.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { ReviewGrade } from "#core/data/backend/records/vocabulary.ts";
import { getReviewRepository } from "#core/data/repositories.ts";
import { type DueEntry, fetchReviewDue, type ReviewScope } from "./dueWords.ts";

export type ReviewMode = "flashcard" | "drill" | "dictation";

/** How long a graded card takes to leave. */
export const CARD_EXIT_MS = 300;

export interface ReviewSlot {
  /** Tells apart the cards of a word that comes back. */
  cardId: number;
  entry: DueEntry;
  isFlipped: boolean;
  /** The mode that the card is answered in. */
  drillMode: ReviewMode;
  answer: string;
  drillChecked: boolean;
  /** Set once the card is graded. */
  exitDir: "left" | "right" | null;
}

export interface ReviewSession {
  loading: boolean;
  hasLoadedOnce: boolean;
  error: string | null;
  /** Every card of the round has left. */
  done: boolean;
  /** How often each grade was given. */
  stats: Record<ReviewGrade, number>;
  totalCount: number;
  /** The number of the round: cards and grades of an earlier one are ignored. */
  round: number;
  mode: ReviewMode;
  /** The places for cards, null where there is none. */
  slots: (ReviewSlot | null)[];
}

const NO_GRADES: ReviewSession["stats"] = { know: 0, fuzzy: 0, dont_know: 0 };

export function answeredCount({ know, fuzzy, dont_know }: ReviewSession["stats"]): number {
  return know + fuzzy + dont_know;
}

/** One visit to the review screen. `onGradeLost` is told of grades that could not be saved. */
export function createReviewSession(onGradeLost: () => void) {
  const store = createStore<ReviewSession>(() => ({
    loading: true,
    hasLoadedOnce: false,
    error: null,
    done: false,
    stats: NO_GRADES,
    totalCount: 0,
    round: 0,
    mode: "flashcard",
    slots: [],
  }));
  const { getState, setState } = store;
  /** The words that wait to be dealt. */
  let queue: DueEntry[] = [];
  let loads = 0;
  let cards = 0;
  const gradesUnderWay = new Set<Promise<void>>();
  /** The words that weren't known in this session, by entry id. */
  const missed = new Set<string>();

  const deal = (): ReviewSlot | null => {
    const entry = queue.shift();
    if (!entry) return null;
    const fresh = { isFlipped: false, answer: "", drillChecked: false, exitDir: null };
    return { ...fresh, cardId: ++cards, entry, drillMode: getState().mode };
  };
  const setSlot = (index: number, slot: ReviewSlot | null) =>
    setState(({ slots }) => ({ slots: slots.with(index, slot) }));
  const count = (grade: ReviewGrade, by: 1 | -1) =>
    setState(({ stats }) => ({ stats: { ...stats, [grade]: Math.max(0, stats[grade] + by) } }));

  function refill(index: number): void {
    setSlot(index, deal());
    const { slots, stats } = getState();
    if (slots.some((slot) => slot !== null)) return;
    setState({ done: true });
    analytics.track(ReviewComplete, { answered: answeredCount(stats), correct: stats.know + stats.fuzzy });
  }

  function bringBack(entry: DueEntry, grade: ReviewGrade): void {
    count(grade, -1);
    // A word that wasn't known waits for its next turn already.
    if (grade !== "dont_know") queue.push(entry);
    setState({ done: false });
    if (getState().slots.every((slot) => slot === null)) setSlot(0, deal());
  }

  return {
    store,

    /** Begins a new round with what is due now. */
    async load(scope: ReviewScope, slotCount: number): Promise<void> {
      const load = ++loads;
      setState({ loading: true, error: null });
      // A grade that is still on its way would bring its word back.
      await Promise.all(gradesUnderWay);
      const answer = await fetchReviewDue(scope);
      if (load !== loads) return;
      if (!answer.ok) {
        setState({ loading: false, error: answer.error });
        return;
      }
      queue = [...answer.entries];
      setState({
        round: getState().round + 1,
        loading: false,
        hasLoadedOnce: true,
        done: false,
        stats: NO_GRADES,
        totalCount: answer.entries.length,
        slots: Array.from({ length: slotCount }, deal),
      });
    },

    updateSlot(index: number, fields: Partial<Pick<ReviewSlot, "isFlipped" | "answer" | "drillChecked">>): void {
      const slot = getState().slots[index];
      if (slot) setSlot(index, { ...slot, ...fields });
    },

    grade(index: number, grade: ReviewGrade): void {
      const slot = getState().slots[index];
      if (!slot || slot.exitDir) return;
      const gradedIn = getState().round;
      count(grade, 1);
      if (grade === "dont_know") queue.push(slot.entry);
      setSlot(index, { ...slot, exitDir: grade === "dont_know" ? "left" : "right" });
      setTimeout(() => {
        if (getState().round === gradedIn) refill(index);
      }, CARD_EXIT_MS);

      const { id } = slot.entry;
      const wasMissed = missed.has(id);
      // A word that wasn't known comes again tomorrow, also when it is known a minute later: only the screen counts that.
      if (wasMissed && grade !== "dont_know") return;
      if (grade === "dont_know") missed.add(id);
      const saving = submitReviewGrade(slot, grade).catch(() => {
        if (!wasMissed) missed.delete(id);
        if (getState().round === gradedIn) bringBack(slot.entry, grade);
        onGradeLost();
      });
      gradesUnderWay.add(saving);
      void saving.then(() => gradesUnderWay.delete(saving));
    },

    switchMode(mode: ReviewMode): void {
      analytics.track(ReviewModeSwitch, { to: mode });
      const fresh = { drillMode: mode, answer: "", drillChecked: false, isFlipped: false };
      setState(({ slots }) => ({ mode, slots: slots.map((slot) => slot && { ...slot, ...fresh }) }));
    },

    leave(): void {
      const { done, stats, totalCount, round } = getState();
      if (!done && answeredCount(stats) > 0) {
        analytics.track(ReviewAbandon, { answered: answeredCount(stats), total: totalCount });
      }
      setState({ round: round + 1 });
      loads += 1;
    },
  };
}

async function submitReviewGrade({ entry, drillMode }: ReviewSlot, grade: ReviewGrade): Promise<void> {
  try {
    await getReviewRepository().submitGrade({ entryId: entry.id, grade });
    analytics.track(ReviewAnswer, { grade, mode: drillMode });
  } catch (error) {
    const status = httpStatusOf(error);
    analytics.track(ReviewAnswerFail, { reason: ioFailReason(status) });
    clientLogger.report.error("[review] grade not saved", error, { entryId: entry.id, grade });
    throw error;
  }
}

import type { ReviewGrade } from "../backend/records/vocabulary.ts";

export interface SrsState {
  /** How often the word was graded. */
  reviewCount: number;
  easeFactor: number;
  intervalDays: number;
}

/** What a grade does. Ease factors are counted in whole hundredths, so that they never drift. */
interface ReviewGradeRow {
  /** The growth of an interval longer than a day, in hundredths; null stands for the entry's own ease. */
  established: number | null;
  easeDeltaC: number;
  /** The interval in days that follows an interval of one day. */
  fromOneDay: number;
  resets: boolean;
}

export const REVIEW_GRADES: Record<ReviewGrade, ReviewGradeRow> = {
  dont_know: { established: 0, easeDeltaC: -20, fromOneDay: 1, resets: true },
  fuzzy: { established: 120, easeDeltaC: -15, fromOneDay: 3, resets: false },
  know: { established: null, easeDeltaC: 10, fromOneDay: 6, resets: false },
};

export const DEFAULT_SRS_STATE: SrsState = { reviewCount: 0, easeFactor: 2.5, intervalDays: 0 };

export const DUE_QUEUE_LIMIT = 50;

/** A word whose interval has grown this long counts as mastered. */
export const MASTERED_DAYS = 21;

const MIN_EASE_HUNDREDTHS = 130;
const DAY_MS = 86_400_000;

/** The review state after a grade: a variant of the SM-2 algorithm with three grades. */
export function scheduleNextReview(
  grade: ReviewGrade,
  state: SrsState,
  nowMs: number,
): SrsState & { nextReviewAt: string } {
  const gradeRow = REVIEW_GRADES[grade];
  const easeHundredths = Math.round(state.easeFactor * 100);
  const intervalDays = nextIntervalDays(gradeRow, easeHundredths, state);
  return {
    reviewCount: state.reviewCount + 1,
    easeFactor: Math.max(MIN_EASE_HUNDREDTHS, easeHundredths + gradeRow.easeDeltaC) / 100,
    intervalDays,
    nextReviewAt: new Date(nowMs + intervalDays * DAY_MS).toISOString(),
  };
}

function nextIntervalDays(gradeRow: ReviewGradeRow, easeHundredths: number, state: SrsState): number {
  if (gradeRow.resets || state.reviewCount === 0 || state.intervalDays === 0) return 1;
  if (state.intervalDays === 1) return gradeRow.fromOneDay;
  return Math.floor((state.intervalDays * (gradeRow.established ?? easeHundredths) + 50) / 100);
}

/** The entries to review next, the longest due first. */
export function sortDueQueue<Entry extends { nextReviewAt: string | null }>(entries: readonly Entry[]): Entry[] {
  const dueTime = ({ nextReviewAt }: Entry) => (nextReviewAt === null ? 0 : Date.parse(nextReviewAt));
  return entries.toSorted((a, b) => dueTime(a) - dueTime(b)).slice(0, DUE_QUEUE_LIMIT);
}

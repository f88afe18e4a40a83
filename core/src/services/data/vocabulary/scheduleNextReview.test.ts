import { expect, test } from "vitest";
import type { ReviewGrade } from "../backend/records/vocabulary.ts";
import { DEFAULT_SRS_STATE, scheduleNextReview, sortDueQueue } from "./scheduleNextReview.ts";

const NOW = Date.parse("2026-03-01T09:15:02.481Z");

test.each<[string, ReviewGrade, number[], number[], string]>([
  ["a new word known", "know", [0, 2.5, 0], [1, 2.6, 1], "2026-03-02"],
  ["known after a day", "know", [1, 2.6, 1], [2, 2.7, 6], "2026-03-07"],
  ["known after six days", "know", [2, 2.7, 6], [3, 2.8, 16], "2026-03-17"],
  ["in whole days, the nearest ones", "know", [2, 2.6, 6], [3, 2.7, 16], "2026-03-17"],
  ["graded before, without an interval", "know", [3, 2.5, 0], [4, 2.6, 1], "2026-03-02"],
  ["fuzzy after sixteen", "fuzzy", [3, 2.8, 16], [4, 2.65, 19], "2026-03-20"],
  ["fuzzy after a day", "fuzzy", [1, 2.5, 1], [2, 2.35, 3], "2026-03-04"],
  ["forgotten", "dont_know", [4, 2.65, 19], [5, 2.45, 1], "2026-03-02"],
  ["the ease has a floor", "fuzzy", [4, 1.35, 10], [5, 1.3, 12], "2026-03-13"],
  ["never graded, whatever its interval", "know", [0, 2.5, 5], [1, 2.6, 1], "2026-03-02"],
])("%s", (_name, grade, [reviewCount, easeFactor, intervalDays], after, day) => {
  const state = { ...DEFAULT_SRS_STATE, reviewCount, easeFactor, intervalDays } as typeof DEFAULT_SRS_STATE;
  expect(scheduleNextReview(grade, state, NOW)).toEqual({
    reviewCount: after[0],
    easeFactor: after[1],
    intervalDays: after[2],
    nextReviewAt: `${day}T09:15:02.481Z`,
  });
});

test("the due list holds the 50 earliest, equal times in their order", () => {
  const entries = Array.from({ length: 60 }, (_, id) => ({ id, nextReviewAt: new Date(60 - (id % 30)).toISOString() }));
  const queue = sortDueQueue(entries);
  expect(queue).toHaveLength(50);
  expect(queue.slice(0, 4).map(({ id }) => id)).toEqual([29, 59, 28, 58]);
  // A word without a date for its next review is due at once.
  expect(sortDueQueue([...entries, { id: 60, nextReviewAt: null }])[0]?.id).toBe(60);
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installAnalyticsClient } from "#core/base/analytics/analyticsClient.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import type { GradeBody } from "#core/data/backend/records/vocabulary.ts";
import { type Repositories, setRepositories } from "#core/data/repositories.ts";
import type { DueEntry } from "./dueWords.ts";
import { CARD_EXIT_MS, createReviewSession } from "./reviewSession.ts";

const SLOW_MS = 2000;
const scope = { posFilter: "adj", showAll: false } as const;
let due: string[];
let asked: object[];
/** Why the list of words can't be loaded. */
let failure: Error | undefined;
let graded: string[];
let save: (grade: GradeBody) => Promise<void>;
let lost: number;
let session: ReturnType<typeof createReviewSession>;

beforeEach(() => {
  vi.useFakeTimers();
  setLogger(createLogger(vi.fn(), vi.fn()));
  [due, asked, graded, lost, failure] = [["eins", "zwei", "drei"], [], [], 0, undefined];
  save = async () => {};
  setRepositories({
    review: {
      fetchDue: async (query: { showAll?: string }) => {
        asked.push(query);
        if (failure) throw failure;
        const entries = due.map((id) => ({ id, word: `das ${id}` }) as DueEntry);
        if (query.showAll) await new Promise((resolve) => setTimeout(resolve, SLOW_MS));
        return { entries, count: entries.length };
      },
      submitGrade: (grade: GradeBody) => {
        graded.push(`${grade.entryId} ${grade.grade}`);
        return save(grade);
      },
    } as Repositories["review"],
  });
  session = createReviewSession(() => lost++);
});
afterEach(() => void vi.useRealTimers());

const cards = () => session.store.getState().slots.map((slot) => slot?.entry.id);
const leave = () => vi.advanceTimersByTimeAsync(CARD_EXIT_MS);

test.each([
  [{ posFilter: "all" }, {}],
  [
    { posFilter: "noun", bookId: "b" },
    { posCategory: "noun", bookId: "b" },
  ],
  [{ posFilter: "verb" }, { posCategory: "verb" }],
  [
    { posFilter: "adj", showAll: true },
    { posCategory: "adjective", showAll: "1" },
  ],
] as const)("of the words %j only those are asked for", async (wanted, query) => {
  const loading = session.load({ showAll: false, ...wanted }, 1);
  await vi.advanceTimersByTimeAsync(SLOW_MS);
  await loading;
  expect(asked).toEqual([query]);
});

test("a word that wasn't known comes back after the others, and a card counts once", async () => {
  await session.load(scope, 2);
  expect([asked, cards()]).toEqual([[{ posCategory: "adjective" }], ["eins", "zwei"]]);
  session.grade(0, "dont_know");
  session.grade(0, "know");
  expect(session.store.getState().slots[0]?.exitDir).toBe("left");
  await leave();
  expect(cards()).toEqual(["drei", "zwei"]);
  session.grade(0, "fuzzy");
  session.grade(1, "know");
  expect(session.store.getState().slots.map((slot) => slot?.exitDir)).toEqual(["right", "right"]);
  await leave();
  expect([cards(), session.store.getState().done]).toEqual([["eins", undefined], false]);
  // Another way to answer deals no card to an empty place.
  session.switchMode("drill");
  expect(cards()).toEqual(["eins", undefined]);
  session.grade(0, "know");
  await leave();
  expect(session.store.getState()).toMatchObject({ done: true, stats: { know: 2, fuzzy: 1, dont_know: 1 } });
  expect(graded).toEqual(["eins dont_know", "drei fuzzy", "zwei know"]);

  // Nor does it rest longer after another round of the same session.
  due = ["eins"];
  await session.load(scope, 1);
  session.grade(0, "fuzzy");
  await leave();
  expect([session.store.getState().done, graded.length]).toEqual([true, 3]);
});

test("a grade that can't be saved is taken back, and its card comes again", async () => {
  due = ["eins"];
  await session.load(scope, 1);
  const { promise, reject } = Promise.withResolvers<void>();
  save = () => promise;
  session.grade(0, "know");
  await leave();
  expect(session.store.getState().done).toBe(true);
  reject(new Error("disk full"));
  await leave();
  expect(session.store.getState()).toMatchObject({ done: false, stats: { know: 0 } });
  expect([cards(), lost]).toEqual([["eins"], 1]);

  // A word that wasn't known comes again anyway, and only once.
  save = async () => Promise.reject(new Error("disk full"));
  session.grade(0, "dont_know");
  await leave();
  save = async () => {};
  session.grade(0, "know");
  await leave();
  expect([cards(), lost, graded.at(-1)]).toEqual([[undefined], 2, "eins know"]);
});

test("a word whose grade was lost waits until the card that is there now is answered", async () => {
  due = ["eins", "zwei"];
  await session.load(scope, 1);
  const saved = Promise.withResolvers<void>();
  save = () => saved.promise;
  session.grade(0, "know");
  await leave();
  session.updateSlot(0, { answer: "zw" });
  saved.reject(new Error("disk full"));
  await leave();
  expect(session.store.getState().slots).toMatchObject([{ entry: { id: "zwei" }, answer: "zw" }]);
  save = async () => {};
  session.grade(0, "know");
  await leave();
  expect(session.store.getState().slots).toMatchObject([{ entry: { id: "eins" }, answer: "" }]);
});

test("what was under way in one round changes nothing in the next", async () => {
  await session.load(scope, 1);
  save = async () => Promise.reject(new Error("disk full"));
  session.grade(0, "know");
  due = ["vier", "fünf"];
  await session.load(scope, 1);
  await leave();
  expect(cards()).toEqual(["vier"]);
  expect(session.store.getState()).toMatchObject({ totalCount: 2, stats: { know: 0 }, done: false });
  expect(lost).toBe(1);
});

test("a card that is graded while the next words are on their way doesn't come back among them", async () => {
  due = ["eins"];
  await session.load(scope, 1);
  const saved = Promise.withResolvers<void>();
  save = () => saved.promise;
  const next = session.load({ ...scope, showAll: true }, 1);
  await vi.advanceTimersByTimeAsync(1);
  session.grade(0, "know");
  await vi.advanceTimersByTimeAsync(SLOW_MS);
  await next;
  saved.reject(new Error("disk full"));
  await leave();
  save = async () => {};
  session.grade(0, "know");
  await leave();
  expect([cards(), lost]).toEqual([[undefined], 1]);
});

test("of two lists asked for in a row the later one counts, whichever arrives last", async () => {
  const late = session.load({ ...scope, showAll: true }, 1);
  await vi.advanceTimersByTimeAsync(1);
  due = ["neu"];
  await session.load(scope, 1);
  await vi.advanceTimersByTimeAsync(SLOW_MS);
  await late;
  expect([asked[0], asked.length, cards()]).toEqual([{ posCategory: "adjective", showAll: "1" }, 2, ["neu"]]);
});

test("a list that can't be had says why, in the backend's words if it has any, and another try begins anew", async () => {
  due = ["eins"];
  await session.load(scope, 1);
  session.grade(0, "know");
  await leave();
  for (const [error, shown] of [
    [new HttpError(403, '{"error":"No more words today"}', ""), "No more words today"],
    [new HttpError(500, "<html>", ""), "HTTP 500"],
    [new HttpError(400, '{"error":""}', ""), "HTTP 400"],
    [new TypeError("Failed to fetch"), ""],
  ] as const) {
    failure = error;
    await session.load(scope, 1);
    expect(session.store.getState()).toMatchObject({ loading: false, error: shown });
  }
  failure = undefined;
  await session.load(scope, 1);
  expect(session.store.getState()).toMatchObject({ error: null, done: false });
  expect(cards()).toEqual(["eins"]);
});

test("it is counted how many words there were to review, or why there were none", async () => {
  const events: unknown[] = [];
  installAnalyticsClient({ name: "test", track: ({ name }, data) => events.push([name, data]), identify() {} });
  await session.load(scope, 1);
  due = [];
  await session.load(scope, 1);
  failure = new TypeError("Failed to fetch");
  await session.load(scope, 1);
  expect(events).toEqual([
    ["review-start", { dueCount: 3 }],
    ["review-blocked", { reason: "no-due" }],
    ["review-start-fail", undefined],
  ]);
});

test("another way to answer turns every card back, and holds for those to come", async () => {
  await session.load(scope, 2);
  session.updateSlot(0, { isFlipped: true });
  session.updateSlot(1, { answer: "zwo", drillChecked: true });
  session.switchMode("dictation");
  const fresh = { isFlipped: false, answer: "", drillChecked: false, drillMode: "dictation" };
  expect(session.store.getState().slots).toMatchObject([fresh, fresh]);
  session.grade(0, "know");
  await leave();
  expect(session.store.getState().slots[0]).toMatchObject({ entry: { id: "drei" }, ...fresh });
});

test("the next words are asked for once the grades of these are stored", async () => {
  await session.load(scope, 1);
  const saved = Promise.withResolvers<void>();
  save = () => saved.promise;
  session.grade(0, "know");
  const next = session.load(scope, 1);
  await vi.advanceTimersByTimeAsync(1);
  expect([asked.length, session.store.getState().loading]).toEqual([1, true]);
  saved.resolve();
  expect(session.store.getState().stats.know).toBe(1);
  await next;
  expect(asked).toHaveLength(2);
  expect(session.store.getState().stats.know).toBe(0);
});

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { create } from "zustand";
import { createLogger, setLogger } from "../logging/clientLogger.ts";
import { installMemoryPlatform } from "../registry/testing/memoryPlatform.ts";
import { AnalyticsService, analytics } from "./analytics.ts";
import { type AnalyticsClient, type AnalyticsProperties, installAnalyticsClient } from "./analyticsClient.ts";
import { BookOpen, NoteCreate } from "./analyticsEvents.ts";
import { analyticsRegistry, reg } from "./analyticsRegistry.ts";
import { installErrorListeners, trackAppOpen } from "./appEvents.ts";
import { countBucket, ioFailReason } from "./buckets.ts";
import { noteWordMarked, type ReadingState, watchReading } from "./readingMetrics.ts";
import { trackEvent } from "./trackEvent.ts";
import { UmamiClient, type UmamiTracker } from "./UmamiClient.ts";

/**
 * Shadows only the DOM's type of that name; `new Event(...)` further down still calls the global
 * constructor.
 */
type Event = [string, AnalyticsProperties?] | string;

let events: Event[];
let warnings: unknown[];

/**
 * `list` is called at each event, not once: an installed client outlives its test, and
 * `beforeEach` replaces the array, so a captured one would be stale.
 */
const listing = (name: string, list = () => events): AnalyticsClient => ({
  name,
  // The properties are left out when there are none, so such an event is a list of one element.
  track: (type, properties) => void list().push(properties ? [type.name, properties] : [type.name]),
  identify: (uid) => void list().push(`user ${uid}`),
});

beforeEach(() => {
  vi.useFakeTimers();
  events = [];
  warnings = [];
  // Keeps only the message of a warning; the error and the details behind it are not compared.
  const note = (_level: string, args: unknown[]) => void warnings.push(args[0]);
  setLogger(createLogger(() => undefined, note));
  sessionStorage.clear();
});

afterEach(() => {
  // The service is shared by the whole module and ignores a user it already has. Going back to
  // null also clears the identity that a newly installed client would be told.
  analytics.identify(null);
  vi.useRealTimers();
});

// Must stay ahead of every test that installs a client: the mark that one is installed is never
// taken back, and from then on nothing is kept for later.
test("events from before there is a client arrive with it, the first fifty in order, after the user", () => {
  analytics.identify({ id: "u1", isGuest: true });
  // The sign-in has already taken one of the fifty places with `auth-ready`, so pages 1 to 49 fit
  // and 50 to 59 are lost. With the user line that makes 51 entries.
  for (let page = 1; page < 60; page++) analytics.track(BookOpen, { page });
  installAnalyticsClient(listing("late"));
  expect(events).toHaveLength(51);
  expect(events.slice(0, 3)).toEqual([
    "user u1",
    ["auth-ready", { is_guest: true, has_cloud: false }],
    ["book-open", { page: 1 }],
  ]);
});

// Uses a service of its own, so the broken client does not stay registered in the shared one.
test("a user is announced once, and a failing client stops nobody", () => {
  const service = new AnalyticsService();
  const broken = () => {
    throw new Error("down");
  };
  // Comes first in the list, so whatever reaches "sound" proves that the loop went on after the
  // throw.
  service.register({ name: "broken", track: broken, identify: broken });
  service.register(listing("sound"));
  // Has the name of a registered client and is therefore ignored; otherwise each entry would show
  // up twice.
  service.register(listing("sound"));
  service.identify({ id: "u1", isGuest: false });
  service.identify({ id: "u1", isGuest: false });
  service.identify(null);
  expect(events).toEqual(["user u1", ["auth-ready", { is_guest: false, has_cloud: false }], "user null"]);
  // One warning for each call that failed: the user, the `auth-ready` that follows, and the
  // sign-out, which has no event after it.
  expect(warnings).toEqual([
    "[analytics] broken.identify threw",
    "[analytics] broken.track threw",
    "[analytics] broken.identify threw",
  ]);
});

test("the vocabulary is closed", () => {
  expect(() => reg("book-open")).toThrow("AnalyticsType 'book-open' already registered");
  // An object with the right name is still refused, because the registry compares the object
  // itself and not its name.
  expect(() => trackEvent({ name: "book-open" })).toThrow("AnalyticsType 'book-open' not registered");
  // Counts every registration that importing the event types makes, including those without a
  // constant; adding or removing one means changing this number.
  expect(analyticsRegistry.list()).toHaveLength(125);
  // The samples sit on the edges of the buckets: 5 still belongs to "2-5", 20 to "6-20", and 21
  // opens the last one.
  expect([0, 1, 5, 20, 21].map(countBucket)).toEqual(["0", "1", "2-5", "6-20", "21+"]);
  expect([0, 404, 500].map(ioFailReason)).toEqual(["network", "rejected", "server"]);
});

test("a wrapped operation tracks what it achieved and stays what it was", async () => {
  installAnalyticsClient(listing("list"));
  // Hides zustand's `create` within this test.
  const create = trackEvent(NoteCreate, {
    when: (_args: [string], note: string | null) => note !== null,
    props: ([text]) => {
      if (text === "odd") throw new Error("odd");
      return { length: text.length };
    },
  })(async (text: string) => {
    if (text === "broken") throw new Error("broken");
    return text === "" ? null : text;
  });
  // Only "word" leaves an event, with length 4. The empty text gives null, which `when` turns
  // down; "odd" makes `props` throw, which costs the event but not the result; "broken" rejects as
  // it would unwrapped.
  expect(await create("word")).toBe("word");
  expect(await create("")).toBeNull();
  expect(await create("odd")).toBe("odd");
  await expect(create("broken")).rejects.toThrow("broken");
  // A synchronous function stays synchronous: 8 comes back directly and not as a promise. Without
  // options the event has no properties.
  expect(trackEvent(BookOpen)((id: number) => id * 2)(4)).toBe(8);
  expect(events).toEqual([["note-create", { length: 4 }], ["book-open"]]);
  expect(warnings).toEqual(["[analytics] decorator options threw"]);
});

test("events wait for the tracker, over a reload too, and not for ever", () => {
  let tracker: UmamiTracker | undefined;
  const delivered: unknown[] = [];
  const waiting = () => sessionStorage.getItem("corvane.umami.pending");
  // Never sees a tracker, so its event ends up in the session storage, as on a page that is left
  // too early.
  new UmamiClient(() => undefined, sessionStorage).track(BookOpen, { language: "de" });

  // Plays the page after the reload: it reads the stored event in its constructor and starts
  // polling at once.
  const client = new UmamiClient(() => tracker, sessionStorage);
  const loaded = { track: (...call: unknown[]) => delivered.push(call), identify: (id: string) => delivered.push(id) };
  tracker = loaded;
  vi.advanceTimersByTime(200);
  expect(delivered).toEqual([["book-open", { language: "de" }]]);
  tracker = undefined;
  client.identify(null);
  tracker = loaded;
  // The tracker is back, but the user change is still queued, so this event has to wait behind it
  // until the next poll.
  client.track(NoteCreate);
  expect(delivered).toHaveLength(1);
  vi.advanceTimersByTime(200);
  expect(delivered.slice(1)).toEqual(["", ["note-create", undefined]]);
  expect(waiting()).toBeNull();
  // The queue is empty now, so this one is delivered without any timer.
  client.track(BookOpen);
  expect(delivered).toHaveLength(4);

  tracker = undefined;
  // Starts a new wait. It is 29.5 seconds old at the first look and 30.5 at the second; the poll
  // that gives up comes in between, at 30.2 seconds.
  client.track(BookOpen);
  vi.advanceTimersByTime(29_500);
  expect(waiting()).not.toBeNull();
  vi.advanceTimersByTime(1000);
  expect(waiting()).toBeNull();
});

test("a sitting reports progress, words and time", () => {
  installAnalyticsClient(listing("list"));
  const store = create<ReadingState>(() => ({
    book: null,
    currentPage: null,
    totalPages: 100,
    selectedWord: null,
    activePanel: "none",
  }));
  watchReading(store);
  const turnTo = (pageNumber: number) => store.setState({ currentPage: { pageNumber } });

  store.setState({ book: { id: "b1", language: "de" } });
  // The sitting begins at 60 percent, so the marks at 10, 25 and 50 are not reported; moving on to
  // 80 passes only 75.
  turnTo(60);
  turnTo(80);
  store.setState({ selectedWord: "Haus" });
  // Going from one word straight to another closes no card: the expected list has one dismissal,
  // timed over the whole 95 seconds, and one lookup.
  store.setState({ selectedWord: "Maus" });
  noteWordMarked();
  vi.advanceTimersByTime(95_000);
  store.setState({ selectedWord: null, activePanel: "notes" });
  // Changing books without closing the first ends its sitting. The 95 seconds are reported as 1.6
  // minutes.
  store.setState({ book: { id: "b2" }, activePanel: "none" });
  turnTo(5);
  // A jump from page 5 to page 100 passes all five marks, and each is reported in ascending order.
  turnTo(100);
  store.setState({ book: null });
  expect(events).toEqual([
    ["book-progress", { pct: 75, language: "de" }],
    ["word-card-dismiss", { marked: true, dwell_ms: 95_000 }],
    ["panel-view", { panel: "notes" }],
    ["reader-session-end", { language: "de", exit: "leave", pages: 2, minutes: 1.6, lookups: 1, marks: 1 }],
    ...[10, 25, 50, 75, 100].map((pct): Event => ["book-progress", { pct, language: "unknown" }]),
    ["reader-session-end", { language: "unknown", exit: "leave", pages: 2, minutes: 0, lookups: 0, marks: 0 }],
  ]);
});

test("whoever looks away and comes back sits down anew", () => {
  installAnalyticsClient(listing("list"));
  const nothing = { currentPage: null, totalPages: null, selectedWord: null, activePanel: "none" };
  const store = create<ReadingState>(() => ({ book: null, ...nothing }));
  watchReading(store);
  store.setState({ book: { id: "b3" } });
  // Notes the running total of events after each change of visibility, which shows the step that
  // caused one.
  const sittings = (["hidden", "hidden", "visible", "hidden"] as const).map((state) => {
    vi.spyOn(document, "visibilityState", "get").mockReturnValue(state);
    document.dispatchEvent(new Event("visibilitychange"));
    return events.length;
  });
  // The first "hidden" ends the sitting, the second finds none to end, "visible" begins another
  // without an event, and the last "hidden" ends that one.
  expect(sittings).toEqual([1, 1, 1, 2]);
});

test("a burst of errors counts as five", () => {
  installAnalyticsClient(listing("list"));
  // Each call adds listeners with a count of their own, so a second call would report the same
  // errors again.
  installErrorListeners();
  // The second "a" is a repeat, the empty message becomes "unknown", and the long one is cut to
  // 120 characters. "e" is the fifth different message, so "f" is dropped.
  for (const message of ["a", "a", "", "c".repeat(200), "d", "e", "f"]) {
    globalThis.dispatchEvent(new ErrorEvent("error", { message }));
  }
  expect(events.map((event) => (event[1] as AnalyticsProperties).message)).toEqual([
    "a",
    "unknown",
    "c".repeat(120),
    "d",
    "e",
  ]);
});

test("the first start of the program on a computer is told from the others", () => {
  installMemoryPlatform();
  installAnalyticsClient(listing("list"));
  // Both starts share one storage: the first finds no mark and leaves one, which the second then
  // finds.
  for (let start = 1; start <= 2; start += 1) trackAppOpen();
  expect(events).toEqual([
    ["app-open", { first: true }],
    ["app-open", { first: false }],
  ]);
});

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { loadShelfPage } from "#core/home/bookshelf.ts";
import { isTourWalking, tourToken } from "#core/home/tour/tourScript.ts";
import { readTourState, saveTourState } from "#core/home/tour/tourState.ts";
import { TOUR_STEPS, type TourStep } from "#core/home/tour/tourSteps.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ResolvedTocEntry } from "#core/text/chapters/tocResolution.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { markDemoWord, showLookupStep } from "./readerScripts.ts";
import { advanceTour, enterTourStep, jumpToStepRoute, showTourStep } from "./runTour.ts";
import { uploadStarterBook } from "./starterBook.ts";
import { tourBeat, tourType } from "./tourDriver.ts";
import { TOUR_SCRIPTS } from "./tourScripts.ts";

vi.mock("#core/home/bookshelf.ts", () => ({ loadShelfPage: vi.fn(async () => ({ books: [] })) }));

const stepOf = (wanted: string) => TOUR_STEPS.find(({ key }) => key === wanted) as TourStep;
const pressed = vi.fn();
const navigate = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  installMemoryPlatform();
  setPlatform({ ...platform, navigate });
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 99, 20));
  Object.assign(document, { getAnimations: () => [], elementFromPoint: () => null });
  document.body.innerHTML = `<div data-tour-target="shelf"></div><div data-tour-target="discover"></div>
    <button data-testid="home-upload-btn"></button>`;
  document.querySelector("button")!.addEventListener("click", pressed);
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("whoever leaves a step ends what it was about to do; a step that fails holds up nothing", async () => {
  const goneOn = vi.fn();
  vi.spyOn(TOUR_SCRIPTS.discover!, "enter").mockRejectedValue(new Error("no such tab"));
  vi.spyOn(TOUR_SCRIPTS.discover!, "show").mockImplementation(async (token) => {
    await tourBeat(token, 5000);
    goneOn();
  });
  const entering = advanceTour(null, stepOf("discover"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(readTourState()).toEqual({ at: "discover" });
  const leaving = advanceTour(null, null);
  await vi.runAllTimersAsync();
  await Promise.all([entering, leaving]);
  expect(goneOn).not.toHaveBeenCalled();
  expect(readTourState()).toEqual({ done: true });
});

test("the button of a step does what it says before the next one comes, and the last one closes what is open", async () => {
  const played: string[] = [];
  const noting = (part: string) => async () => void played.push(part);
  vi.spyOn(TOUR_SCRIPTS.vocab!, "next").mockImplementation(noting("mark"));
  vi.spyOn(TOUR_SCRIPTS.discover!, "enter").mockImplementation(noting("enter"));
  vi.spyOn(TOUR_SCRIPTS.discover!, "show").mockImplementation(noting("show"));
  const advancing = advanceTour(stepOf("vocab"), stepOf("discover"));
  await vi.runAllTimersAsync();
  await advancing;
  expect(played).toEqual(["mark", "enter", "show"]);

  document.body.insertAdjacentHTML("beforeend", '<i data-testid="app-header"></i><b data-testid="search-close"></b>');
  document.querySelector("b")!.addEventListener("click", noting("close"));
  const ending = advanceTour(stepOf("begin"), null);
  await vi.runAllTimersAsync();
  await ending;
  expect([played.at(-1), readTourState()]).toEqual(["close", { done: true }]);
});

test("after a reload on the way, a step whose screen is there already isn't led to again", async () => {
  const enter = vi.spyOn(TOUR_SCRIPTS.discover!, "enter").mockResolvedValue(undefined);
  vi.spyOn(TOUR_SCRIPTS.discover!, "show").mockResolvedValue(undefined);
  for (const isResumed of [true, false]) {
    const entering = enterTourStep(stepOf("discover"), tourToken(), isResumed);
    await vi.runAllTimersAsync();
    await entering;
    expect(enter).toHaveBeenCalledTimes(isResumed ? 0 : 1);
  }
  document.body.replaceChildren();
  const entering = enterTourStep(stepOf("discover"), tourToken(), true);
  await vi.runAllTimersAsync();
  await entering;
  expect(enter).toHaveBeenCalledTimes(2);
});

test("a step is explained once what it points at stands still and has its content", async () => {
  vi.spyOn(TOUR_SCRIPTS.discover!, "show").mockResolvedValue(undefined);
  const target = document.querySelector("[data-tour-target=discover]")!;
  let x = 0;
  let isMoving = false;
  vi.spyOn(target, "getBoundingClientRect").mockImplementation(() => new DOMRect(isMoving ? ++x : x, 0, 99, 20));
  const isExplainedAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return !isTourWalking();
  };
  const atOnce = showTourStep(stepOf("discover"));
  expect(await isExplainedAfter(500)).toBe(true);
  await atOnce;

  isMoving = true;
  target.innerHTML = '<p data-testid="card-skeleton"></p>';
  const showing = showTourStep(stepOf("discover"));
  expect(await isExplainedAfter(1000)).toBe(false);
  isMoving = false;
  expect(await isExplainedAfter(5000)).toBe(false);
  target.replaceChildren();
  expect(await isExplainedAfter(500)).toBe(true);
  await showing;
});

test("a step whose target never comes leads to its screen once, and not while a script is on its way there", async () => {
  saveTourState({ at: "review", walking: true });
  await jumpToStepRoute(stepOf("review"));
  expect(navigate).not.toHaveBeenCalled();
  saveTourState({ at: "review" });
  for (const _time of [1, 2]) await jumpToStepRoute(stepOf("review"));
  expect(navigate.mock.calls).toEqual([["/review"]]);
});

test("a step about a book leads into the one that was read last, and nowhere while none is known", async () => {
  navigate.mockClear();
  for (const answer of [Promise.reject(new Error("no answer")), { books: [] }, { books: [{ id: "kafka" }] }]) {
    saveTourState({ at: "toc" });
    vi.mocked(loadShelfPage).mockResolvedValueOnce(answer as never);
    await jumpToStepRoute(stepOf("toc"));
  }
  expect(navigate.mock.calls).toEqual([["/read/kafka"]]);
});

test("the starter book goes onto an empty shelf, and never onto one that can't be asked", async () => {
  vi.mocked(loadShelfPage).mockRejectedValueOnce(new Error("no answer"));
  const asking = uploadStarterBook(tourToken());
  await vi.runAllTimersAsync();
  await asking;
  expect(pressed).not.toHaveBeenCalled();
  const uploading = uploadStarterBook(tourToken());
  await vi.runAllTimersAsync();
  await uploading;
  expect(pressed).toHaveBeenCalledOnce();
});

test("the tour marks a word, but takes none out that is marked", async () => {
  for (const [button, presses] of [
    ["mark-vocab-btn", 1],
    ["unmark-vocab-btn", 0],
  ] as const) {
    pressed.mockClear();
    document.querySelector("button")!.dataset.testid = button;
    const marking = markDemoWord(tourToken());
    await vi.runAllTimersAsync();
    await marking;
    expect(pressed, button).toHaveBeenCalledTimes(presses);
  }
});

test("the tour turns to the first chapter of its book, however long each turn takes", async () => {
  const TURN_MS = 3000;
  const turnTo = (pageNumber: number) => useReaderStore.setState({ currentPage: { pageNumber } as Page });
  platform.storage.set("corvane-tour-starter-book", "kafka");
  useReaderStore.setState({
    book: { id: "kafka" } as Book,
    toc: [{ rawStart: 20 } as ResolvedTocEntry],
    pageIndex: {
      pages: [0, 10, 20, 30].map((rawStart, at) => ({ pageNumber: at + 1, firstSentenceIdx: at, rawStart })),
    },
    paginationState: "ready",
  });
  turnTo(1);
  document.body.innerHTML = `<div data-tour-target="content"><div data-testid="reader-page">
    <p class="reader-content"><span data-word="Als">Als</span></p></div></div><button data-testid="next-page-btn"></button>`;
  document.querySelector("button")!.addEventListener("click", () => {
    const next = useReaderStore.getState().currentPage!.pageNumber + 1;
    setTimeout(() => turnTo(next), TURN_MS);
  });
  const showing = showLookupStep(tourToken());
  await vi.runAllTimersAsync();
  await showing;
  expect(useReaderStore.getState().currentPage?.pageNumber).toBe(3);
});

test("the tour types no further where somebody else does", async () => {
  document.body.innerHTML = '<input data-testid="search">';
  const field = document.querySelector("input")!;
  const typing = tourType(tourToken(), '[data-testid="search"]', "kafka", "search");
  await vi.advanceTimersByTimeAsync(600);
  expect("kafka".startsWith(field.value) && field.value !== "").toBe(true);
  field.value = "mann";
  await vi.runAllTimersAsync();
  await typing;
  expect(field.value).toBe("mann");
});

// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { installAnalyticsClient } from "#core/base/analytics/analyticsClient.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import type { GradeBody } from "#core/data/backend/records/vocabulary.ts";
import { setRepositories } from "#core/data/repositories.ts";
import type { DueQuery } from "#core/data/review/fetchDue.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { CARD_EXIT_MS } from "#core/study/review/reviewSession.ts";
import { byTestId, click, press, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReviewScreen } from "./ReviewScreen.tsx";

/**
 * Both stand in for the backend and are shared by all the tests, which read their recorded calls.
 */
const fetchDue = vi.fn<(query: DueQuery) => Promise<unknown>>();
const submitGrade = vi.fn<(grade: GradeBody) => Promise<void>>();
/**
 * Each word is its own id and gives its meaning, so "eins" means "m eins" and can be told apart on
 * the screen and in the saved grades.
 */
const dueWords = (...words: string[]) => {
  const entries = words.map((word) => ({ id: word, word, language: "de", meaning: `m ${word}`, posCategory: "other" }));
  return { entries, count: entries.length };
};
/**
 * Finds every match, so its length also tells how many cards or bars are on the screen.
 */
const texts = (testId: string) =>
  [...document.querySelectorAll(`[data-testid=${testId}]`)].map(({ textContent }) => textContent ?? "");
/**
 * Waits in real time, 20 ms longer than a card takes to leave. Inside `act`, so the updates this
 * causes are applied before the test goes on.
 */
const cardLeaves = () => act(() => new Promise((resolve) => setTimeout(resolve, CARD_EXIT_MS + 20)));

beforeEach(() => {
  // The reset also drops answers queued with "once" that an earlier test didn't use up. Three
  // words are more than the two cards shown at a time, so one is left to move up.
  fetchDue.mockReset().mockResolvedValue(dueWords("eins", "zwei", "drei"));
  submitGrade.mockReset().mockResolvedValue();
  setRepositories({ review: { fetchDue, submitGrade } as never });
});

test("a word is typed, checked and graded, and the next one takes its place with an empty field", async () => {
  await showScreen(<ReviewScreen />, "/review?bookId=b");
  expect(fetchDue.mock.calls).toEqual([[{ bookId: "b" }]]);
  click(byTestId("review-mode-drill"));
  expect(byTestId("review-mode-drill").getAttribute("aria-checked")).toBe("true");
  const [first] = document.querySelectorAll("input");
  // The field takes the focus when the mode changes, so typing can begin without a click.
  expect(document.activeElement).toBe(first);
  type(first!, "eins");
  press(first!, "Enter");
  // Two cards are shown but only the checked one has a grade bar.
  expect(texts("review-grade-know")).toHaveLength(1);
  click(byTestId("review-grade-know"));
  await cardLeaves();
  expect(submitGrade.mock.calls).toEqual([[{ entryId: "eins", grade: "know" }]]);
  expect(byTestId("review-progress").textContent).toBe("1/3");
  const bar = document.querySelector<HTMLElement>(".hairline-progress-fill")!;
  // One of three is 33.33 percent, of which the whole number is compared.
  expect(Number.parseInt(bar.style.getPropertyValue("--progress"), 10)).toBe(33);
  // The third word takes the place of the graded one, and the second stays where it is. Filling up
  // from the end would give the order "m zwei", "m drei".
  expect(texts("flashcard-view")).toEqual([expect.stringContaining("m drei"), expect.stringContaining("m zwei")]);
  expect([...document.querySelectorAll("input")].map(({ value }) => value)).toEqual(["", ""]);
  // The check works with an empty field too, so a word can be given up without typing.
  click(document.querySelector<HTMLElement>(".corvane-fc-check")!);
  expect(texts("review-grade-know")).toHaveLength(1);
});

test("what can't be loaded is loaded at another try, and a grade that isn't saved is told", async () => {
  // The two failures are used up in order: the first load gets the 403, the first retry the
  // network error. The second retry reaches the words set before each test.
  fetchDue.mockRejectedValueOnce(new HttpError(403, '{"error":"No more words today"}', ""));
  fetchDue.mockRejectedValueOnce(new Error("offline"));
  await showScreen(<ReviewScreen />, "/review");
  // The message in the server's JSON body is shown as it is. An error without a response gets the
  // general text instead.
  expect(byTestId("review-error").textContent).toContain("No more words today");
  click([...byTestId("review-error").querySelectorAll("button")].at(-1)!);
  await settle();
  expect(byTestId("review-error").textContent).toContain("Network error. Please try again.");
  click([...byTestId("review-error").querySelectorAll("button")].at(-1)!);
  await settle();
  // Set only after the words have loaded, so it is the saving alone that fails.
  submitGrade.mockRejectedValue(new Error("disk full"));
  const card = byTestId("flashcard-view").querySelector<HTMLElement>("[tabindex]")!;
  // The meaning isn't even in the document before the flip, so it can't be found or read out
  // early.
  expect(card.textContent).not.toContain("m eins");
  press(card, " ");
  expect(texts("flashcard-meaning")).toEqual(["m eins"]);
  click(byTestId("review-grade-know"));
  await settle();
  expect(useReaderStore.getState().toastMessage).not.toBeNull();
});

test("whoever can't be given a book's words gets back to them", async () => {
  fetchDue.mockRejectedValue(new Error("offline"));
  const shown = await showScreen(<ReviewScreen />, "/review?bookId=b");
  // The first button of the error leads back, whereas the last one tries again.
  click(byTestId("review-error").querySelector("button")!);
  expect(shown.address).toBe("/vocabulary/b");
});

test("all words of a book are reviewed on request, one part of speech at a time, and the way back leads to them", async () => {
  const shown = await showScreen(<ReviewScreen />, "/review?bookId=b&showAll=1");
  // The first click turns the noun filter on, the second turns showing all words off, so both
  // directions are covered.
  for (const filter of ["noun", "showall"]) {
    const chip = document.querySelector<HTMLElement>(`[data-instance="review-filter-${filter}"]`)!;
    // Read before the click, as the same chip must show the opposite afterwards.
    const isOn = chip.getAttribute("aria-pressed") === "true";
    click(chip);
    // The chip stays while the words are on their way.
    expect(chip.isConnected).toBe(true);
    await settle();
    expect(chip.getAttribute("aria-pressed")).toBe(String(!isOn));
  }
  const asked = { bookId: "b", showAll: "1" };
  // Each change asks again with everything that is set at that time: the noun filter remains in
  // the third query, and `showAll` is left out rather than sent as off.
  expect(fetchDue.mock.calls).toEqual([
    [asked],
    [{ ...asked, posCategory: "noun" }],
    [{ bookId: "b", posCategory: "noun" }],
  ]);
  click(document.querySelector<HTMLElement>('[data-instance="review-back"]')!);
  expect(shown.address).toBe("/vocabulary/b");
});

test("a round ends when its last word is known, with how often each grade was given, and another may follow", async () => {
  // With a single word, the card that comes back can only be the same word again.
  fetchDue.mockResolvedValue(dueWords("eins"));
  await showScreen(<ReviewScreen />, "/review");
  for (const grade of ["dont-know", "dont-know", "fuzzy"]) {
    // The keyboard's focus is on the new card.
    const card = byTestId("flashcard-view").querySelector("[tabindex]")!;
    // Skipped for the first card, since no card has left yet and no focus was lost. Later ones
    // must have taken it over from the card before.
    if (submitGrade.mock.calls.length > 0) expect(document.activeElement).toBe(card);
    press(card, " ");
    click(byTestId(`review-grade-${grade}`));
    await cardLeaves();
  }
  // Three grades were given but two are sent: the closing "fuzzy" counts in the summary without
  // reaching the backend.
  expect(submitGrade.mock.calls.map(([{ grade }]) => grade)).toEqual(["dont_know", "dont_know"]);
  // In the order known, fuzzy, not known: none, one and two.
  expect(byTestId("review-complete").textContent?.match(/\d+/g)).toEqual(["0", "1", "2"]);
  expect(byTestId("review-progress").textContent).toBe("3/1");
  // The bar is full, however often the word came back.
  expect(document.querySelector<HTMLElement>(".hairline-progress-fill")?.style.getPropertyValue("--progress")).toBe(
    "100%",
  );
  // The last button of the summary starts another round, which loads the words again and shows one
  // card.
  const again = [...byTestId("review-complete").querySelectorAll("button")].at(-1)!;
  expect(again.textContent).toBe("Review");
  click(again);
  await settle();
  expect(texts("flashcard-view")).toHaveLength(1);
});

test("where nothing is due, all words can be reviewed, if there are any", async () => {
  // Keeps the first load open until the test resolves it, so that the loading text can be seen.
  const due = Promise.withResolvers<unknown>();
  fetchDue.mockReturnValueOnce(due.promise).mockResolvedValue(dueWords());
  await showScreen(<ReviewScreen />, "/review?showAll=1");
  expect(byTestId("page-shell").textContent).toBe("Loading...");
  await act(async () => due.resolve(dueWords()));
  const [noWords] = texts("review-empty");
  await showScreen(<ReviewScreen />, "/review");
  // Having no words at all and having none due are told in different texts. The last match belongs
  // to the screen shown last.
  expect(texts("review-empty").at(-1)).not.toContain(noWords);
  fetchDue.mockResolvedValue(dueWords("eins", "zwei"));
  click([...document.querySelectorAll<HTMLElement>("[data-testid=review-empty] button")].at(-1)!);
  await settle();
  // The button on the empty screen repeats the query with `showAll`, which then finds two words.
  expect(fetchDue.mock.lastCall).toEqual([{ showAll: "1" }]);
  expect(texts("flashcard-view")).toHaveLength(2);
});

test("in a small window there is one card at a time, and another way to answer begins in its field", async () => {
  // The setter returns the function that undoes it, which is run at the end even if the test
  // fails.
  onTestFinished(setWindowWidth(640));
  await showScreen(<ReviewScreen />, "/review");
  // The short list of filters has "All" as its first label, and the chip for showing all words is
  // missing.
  expect([texts("flashcard-view").length, texts("filter-chip")]).toEqual([1, ["All", "Noun", "Verb"]]);
  click(byTestId("review-mode-drill"));
  expect(document.activeElement).toBe(document.querySelector("input"));
  click(byTestId("review-mode-dictation"));
  const buttons = () => Array.from(byTestId("answer-cards").querySelectorAll("button"), (button) => button.textContent);
  // The speak button above the field is absent, as there is nothing to speak with in this
  // environment. That leaves the two buttons of the compact layout.
  expect(buttons()).toEqual(["Replay", "Check"]);
  click(byTestId("answer-cards").querySelectorAll("button")[1]!);
  // Checking removes both buttons and brings the grade bar instead.
  expect([buttons(), texts("review-grade-know").length]).toEqual([[], 1]);
});

test("a dictated word is spoken again by its button and by the key that would reload the window, no other", async () => {
  // This speech never ends by itself, so the test decides when a word is over.
  const speech = { speak: vi.fn(), stop: vi.fn() };
  setPlatform({ ...platform, speech });
  await showScreen(<ReviewScreen />, "/review");
  click(byTestId("review-mode-dictation"));
  // Forgets what was spoken until now, so that only the click below counts.
  speech.speak.mockClear();
  click(byTestId("answer-cards").querySelector("button")!);
  expect(speech.speak.mock.calls).toEqual([["eins", "de-DE", expect.anything()]]);
  const pressKey = (key: string, held: object) => {
    // The speech before must end first, or the key would stop it instead of starting it again.
    // After a key that spoke nothing there is no last call, hence the optional access.
    act(() => speech.speak.mock.lastCall?.[2].onEnd());
    speech.speak.mockClear();
    // It has to bubble, since the handler sits around the field, and be cancelable, as
    // `defaultPrevented` would otherwise stay false.
    const event = new KeyboardEvent("keydown", { key, ...held, bubbles: true, cancelable: true });
    act(() => void document.querySelector("input")!.dispatchEvent(event));
    return [event.defaultPrevented, speech.speak.mock.calls.length];
  };
  // Each result tells whether the reload was prevented and how often the word was spoken. The
  // plain "r" must get through, as it is part of many words.
  expect(pressKey("r", { ctrlKey: true })).toEqual([true, 1]);
  expect(pressKey("R", { metaKey: true })).toEqual([true, 1]);
  expect(pressKey("r", {})).toEqual([false, 0]);
  expect(pressKey("c", { ctrlKey: true })).toEqual([false, 0]);
});

test("a card that leaves doesn't take the keyboard from the other one", async () => {
  await showScreen(<ReviewScreen />, "/review");
  const [first, second] = document.querySelectorAll<HTMLElement>("[data-testid=flashcard]");
  click(first!);
  // The focus is moved to the second card before the first one is graded, so the card that moves
  // up finds it in use and has to leave it there.
  act(() => second!.focus());
  click(byTestId("review-grade-know"));
  await cardLeaves();
  expect([texts("flashcard")[0], document.activeElement]).toEqual([expect.stringContaining("drei"), second]);
});

test("a noun's card says its article and its book, and on its back what it means, also where it was met", async () => {
  // The word as it was met differs from its base form, so the test can tell which of the two is
  // shown and spoken.
  const noun = { id: "1", word: "Hunde", baseForm: "der Hund", language: "de", meaning: "dog", posCategory: "noun" };
  const met = { context: "Zwei Hunde bellten.", contextTranslation: "Two dogs barked.", bookTitle: "Nebel" };
  const entry = { ...noun, ...met, nounInfo: { gender: "der", plural: "Hunde" } };
  fetchDue.mockResolvedValue({ entries: [entry], count: 1 });
  const speech = { speak: vi.fn(), stop() {} };
  setPlatform({ ...platform, speech });
  await showScreen(<ReviewScreen />, "/review");
  const card = byTestId("flashcard");
  // Looked up at each call, because turning the card may replace the element.
  const gender = () => byTestId("flashcard-article").dataset.gender;
  // The word can be heard before the card is turned.
  click(byTestId("tts-button"));
  // The article is spoken with the noun, in the singular of the base form and not as the "Hunde"
  // that was met.
  expect(speech.speak.mock.calls).toEqual([["der Hund", "de-DE", expect.anything()]]);
  // The pieces follow each other without spaces: part of speech, book, article, word, hint. The
  // gender "der" is given as "masculine".
  expect([card.textContent, gender()]).toEqual(["nounNebelderHundClick to flip", "masculine"]);
  click(card);
  expect(card.textContent).toBe("nounNebelderHunddogZwei Hunde bellten.Two dogs barked.");
  expect(gender()).toBe("masculine");
});

test("a word is asked for in its dictionary form, and who writes another one sees the right one", async () => {
  // The present tense goes into the grid. The perfect becomes the footnote, which has to end the
  // text.
  const verbTable = { tenses: ["Präsens"], conjugation: [["gehe", "gehst"]], perfekt: "ist gegangen" };
  const verb = { id: "1", word: "ging", baseForm: "gehen", language: "de", meaning: "", posCategory: "verb" };
  fetchDue.mockResolvedValue({ entries: [{ ...verb, verbTable }], count: 1 });
  await showScreen(<ReviewScreen />, "/review");
  press(byTestId("flashcard-view").querySelector("[tabindex]")!, " ");
  expect(byTestId("flashcard-verb-table").textContent).toMatch(/gehst.*Perfekt: ist gegangen$/);
  // The entry has no meaning, so a dash stands in its place.
  expect(texts("flashcard-meaning")).toEqual(["—"]);
  // Two modes with four answers each make eight results, the drill's first.
  const corrections = ["drill", "dictation"].flatMap((mode) =>
    ["gehen", " Gehen", "ging", " "].map((answer) => {
      // Going through another mode first brings the card back unchecked with an empty field, as
      // the field is gone once an answer was checked.
      click(byTestId(`review-mode-${mode === "drill" ? "flashcard" : "drill"}`));
      click(byTestId(`review-mode-${mode}`));
      const field = document.querySelector("input")!;
      type(field, answer);
      press(field, "Enter");
      return document.querySelector(".review-answer")?.textContent;
    }),
  );
  // The first two answers are right and stand alone, the second without its space. A wrong one is
  // followed directly by "gehen", and a blank one appears as a dash before it.
  expect(corrections).toEqual(Array(2).fill(["gehen", "Gehen", "ginggehen", "—gehen"]).flat());
  const speech = { speak: vi.fn(), stop() {} };
  setPlatform({ ...platform, speech });
  click(byTestId("answer-cards").querySelector("button")!);
  // The base form is spoken too, so it is the same word that the answer is compared with.
  expect(speech.speak.mock.lastCall?.[0]).toBe("gehen");
});

test("whoever leaves half-way hasn't come to the end, though the last card was on its way out", async () => {
  // Collects each event as a pair of name and data, in the order of tracking.
  const events: unknown[] = [];
  installAnalyticsClient({ name: "test", track: ({ name }, data) => events.push([name, data]), identify() {} });
  // Events of earlier tests don't count.
  events.length = 0;
  fetchDue.mockResolvedValue(dueWords("eins"));
  // The second route gives the navigation somewhere to go, so the review screen is unmounted by
  // it.
  const shown = await showScreen(
    <Routes>
      <Route path="/review" element={<ReviewScreen />} />
      <Route path="*" element={<p />} />
    </Routes>,
    "/review",
  );
  press(byTestId("flashcard-view").querySelector("[tabindex]")!, " ");
  click(byTestId("review-grade-know"));
  // Leaves right after the grade, while the card is still on its way out. The wait that follows
  // gives a late event the time to show up.
  act(() => shown.navigate("/"));
  await cardLeaves();
  // The given grade counts as answered although its card hadn't left yet, so 1 of 1 is abandoned.
  // No event for a finished round may appear, and the answer is tracked after the leaving.
  expect(events).toEqual([
    ["review-start", { dueCount: 1 }],
    ["review-abandon", { answered: 1, total: 1 }],
    ["review-answer", { grade: "know", mode: "flashcard" }],
  ]);
});

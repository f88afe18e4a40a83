// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { useVocabWordsStore } from "#core/study/vocabulary/useVocabWordsStore.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabTab } from "./VocabTab.tsx";

const bookOf = (bookTitle: string) => ({ bookId: bookTitle, bookTitle, language: "de", count: 4, due: 1 });
const wordOf = (word: string, bookTitle: string | null) => ({
  ...{ id: word, word, baseForm: null, meaning: "m", language: "de", createdAt: "2026-01-01T00:00:00.000Z", bookTitle },
});

/** The answers that are waited for, by the query that asked for them. */
let summaries: Record<string, PromiseWithResolvers<object>>;
const listAll = vi.fn();
const deleteById = vi.fn();

beforeEach(() => {
  summaries = {};
  const summary = (query: URLSearchParams) => {
    summaries[`${query}`] = Promise.withResolvers();
    return summaries[`${query}`]!.promise;
  };
  listAll.mockReset().mockResolvedValue({ entries: [wordOf("Wald", "Nebel"), wordOf("See", null)] });
  deleteById.mockReset().mockResolvedValue(undefined);
  const ink = { recallBooks: async () => ({ books: [{ bookId: "Nebel", circle: 2, recallKinds: ["circle"] }] }) };
  setRepositories({ vocabulary: { summary, listAll, deleteById } as never, ink: ink as never });
  useVocabWordsStore.setState(useVocabWordsStore.getInitialState());
});

async function answer(query: string, ...titles: string[]): Promise<void> {
  const asked = Object.keys(summaries).find((key) => key.includes(query)) ?? "";
  summaries[asked]?.resolve({ books: titles.map(bookOf), total: 9, languageCounts: [{ language: "de", count: 9 }] });
  await settle();
}

test("of two filters the later one's books are shown, a page of them at a time, with what there is to recall", async () => {
  const screen = await showScreen(<VocabTab />, "/?lang=fr&q=mer&time=week");
  const [asked] = Object.keys(summaries).map((query) => Object.fromEntries(new URLSearchParams(query)));
  expect(asked).toMatchObject({ lang: "fr", q: "mer", time: "week", page: "1" });
  act(() => screen.navigate("/?lang=de"));
  await answer("lang=de", "Nebel");
  await answer("lang=fr", "Mer");
  expect(document.querySelector("main")?.textContent).toContain("Nebel");
  expect(document.querySelector("main")?.textContent).not.toContain("Mer");
  expect(byTestId("book-card-recall").textContent).toContain("2");
  // One of the book's four words is due.
  expect(byTestId("book-card-vocab").textContent).toMatch(/\D1$/);
  expect(document.querySelector<HTMLElement>("[data-book-id]")?.style.getPropertyValue("--progress")).toBe("75%");
  click(byTestId("pagination-page-2"));
  await answer("page=2", "Zweites");
  expect(document.querySelector("main")?.textContent).toContain("Zweites");
  click(byTestId("vocab-filter-lang"));
  click(byTestId("vocab-filter-lang-option-all"));
  await settle();
  expect(screen.address).not.toContain("lang=de");
  click(byTestId("vocab-filter-time"));
  click(byTestId("vocab-filter-time-option-month"));
  await settle();
  expect(Object.keys(summaries).at(-1)).toContain("time=month");
  click(byTestId("book-card-recall"));
  expect(screen.address).toBe("/read/Zweites?recall=1");
  act(() => screen.navigate("/"));
  click(byTestId("vocab-review-cta"));
  expect(screen.address).toBe("/review");
});

test("words stand under their book, and those whose book is gone under its language", async () => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  await showScreen(<VocabTab />);
  const own = { ...bookOf("Nebel"), bookId: "local_1", count: 0, due: undefined };
  const books = [own, { ...bookOf("mit"), language: "tlh" }, { ...bookOf(""), bookId: null, bookTitle: null }];
  Object.values(summaries)[0]!.resolve({ books, total: 3, languageCounts: [] });
  await settle();
  expect(document.querySelector<HTMLElement>("[data-book-id]")?.style.getPropertyValue("--progress")).toBe("0%");
  expect(Array.from(document.querySelectorAll("[data-book-id]"), ({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/Nebel.*This computer/),
    expect.stringMatching(/mit.*Cloud/),
  ]);
  expect(document.querySelector("[data-testid=book-card-recall]")).toBeNull();
  expect(byTestId("vocab-book-card").textContent).toMatch(/German.*Book deleted/);
});

test("words that were looked at last are there at once, with those marked since, as far as they are looked for", async () => {
  useVocabWordsStore.setState({ view: "words", entries: [wordOf("Moos", null)] as never });
  const createdAt = new Date().toISOString();
  const today = ["Moor", "See"].map((word) => ({ ...wordOf(word, null), createdAt }));
  listAll.mockResolvedValue({ entries: [wordOf("Moos", null), ...today] });
  await showScreen(<VocabTab />, "/?time=week&q=moo");
  await answer("", "Nebel");
  const words = () => Array.from(document.querySelectorAll("[data-testid=vocab-item-open]"), (it) => it.textContent);
  expect(words()).toEqual([expect.stringContaining("Moor")]);
  click(byTestId("vocab-filter-time"));
  click(byTestId("vocab-filter-time-option-all"));
  await settle();
  expect(words()).toHaveLength(2);
});

test("words on their way aren't said to be missing, and each leads to its book, unless that is gone", async () => {
  const words = Promise.withResolvers<object>();
  listAll.mockReturnValue(words.promise);
  const screen = await showScreen(<VocabTab />, "/?lang=de");
  await answer("lang=de", "Nebel");
  click(byTestId("vocab-view"));
  await settle();
  expect(byTestId("vocabulary-list").textContent).toBe("");
  expect(listAll).toHaveBeenCalledOnce();
  const inBook = { ...wordOf("Wälder", "Nebel"), bookId: "Nebel", baseForm: "Wald" };
  words.resolve({ entries: [inBook, wordOf("See", null), { ...wordOf("mer", "Mer"), language: "fr" }] });
  await settle();
  const [forest, lake, ...others] = document.querySelectorAll<HTMLElement>("[data-testid=vocab-item-open]");
  expect([forest?.textContent, others]).toEqual([expect.stringMatching(/^Wald/), []]);
  click(lake!);
  expect(screen.address).toBe("/?lang=de");
  click(forest!);
  expect(screen.address).toBe("/vocabulary/Nebel");
  click(byTestId("vocab-view"));
  expect(document.querySelector("[data-testid=vocabulary-list]")).toBeNull();
});

test("whoever has marked no words is told how", async () => {
  await showScreen(<VocabTab />);
  // Until that is known, nobody is told that nothing is due.
  expect(document.querySelector("[data-testid=empty-state]")).toBeNull();
  expect(byTestId("vocab-review-cta").textContent).toBe("Review");
  await answer("");
  expect(byTestId("empty-state").textContent).toBe(
    "No vocabulary cards yet.Mark words while reading and they will appear here.",
  );
});

test("nobody is told to have no words when their list can't be had", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const screen = await showScreen(<VocabTab />);
  const shown = () => document.querySelector("main")?.textContent;
  summaries[Object.keys(summaries)[0]!]!.reject(new TypeError("Failed to fetch"));
  await settle();
  expect(shown()).toContain("Network error");
  expect(shown()).not.toMatch(/No vocabulary|\b0\b/);
  click(byTestId("error-banner").querySelector("button")!);
  await answer("", "Nebel");
  expect(shown()).toContain("Nebel");
  act(() => screen.navigate("/?page=2"));
  summaries[Object.keys(summaries).at(-1)!]!.reject(new TypeError("Failed to fetch"));
  await settle();
  expect(shown()).toContain("Nebel");
});

test("a word that can't be deleted stays in the list, and one whose book is gone says so", async () => {
  await showScreen(<VocabTab />);
  await answer("", "Nebel");
  click(byTestId("vocab-view"));
  await settle();
  const items = () =>
    Array.from(document.querySelectorAll("[data-testid=vocab-item]"), ({ textContent }) => textContent);
  expect(items()).toEqual([expect.stringContaining("Nebel"), expect.stringMatching(/See.*deleted/)]);
  const remove = async () => {
    for (let press = 0; press < 2; press++) click(byTestId("vocab-delete-btn"));
    await settle();
  };
  // A press counts as the first one again after some time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  for (let press = 0; press < 2; press++) {
    click(byTestId("vocab-delete-btn"));
    act(() => void vi.advanceTimersByTime(3000));
  }
  vi.useRealTimers();
  expect(deleteById).not.toHaveBeenCalled();
  deleteById.mockRejectedValueOnce(new Error("disk full"));
  await remove();
  expect(items()).toHaveLength(2);
  // The delete button has to be pressed twice again.
  click(byTestId("vocab-delete-btn"));
  expect(deleteById).toHaveBeenCalledOnce();
  click(byTestId("vocab-delete-btn"));
  await settle();
  expect(items()).toEqual([expect.stringContaining("See")]);
});

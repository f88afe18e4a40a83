// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabularyBooksScreen } from "./VocabularyBooksScreen.tsx";

test("books whose words couldn't be counted are asked for again, and then by their language", async () => {
  const books = ["de", "fr"].map((language) => ({ bookId: language, bookTitle: language, language, count: 3, due: 2 }));
  const languageCounts = books.map(({ language }) => ({ language, count: 1 }));
  const summary = vi.fn(async (query: URLSearchParams) => {
    const found = books.filter(({ language }) => [null, language].includes(query.get("lang")));
    return { books: found, total: found.length, totalEntries: 3, languageCounts };
  });
  summary.mockRejectedValueOnce(new Error("offline"));
  setRepositories({ vocabulary: { summary } as never });
  const shown = await showScreen(<VocabularyBooksScreen />, "/vocabulary");
  const review = () => document.querySelector<HTMLElement>(".vocab-review-btn")!;
  expect(review().textContent).toBe("Review");
  const titles = () => [...document.querySelectorAll(".vocab-card-title")].map(({ textContent }) => textContent);
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect(titles()).toEqual(["de", "fr"]);
  expect(document.querySelector("[data-testid=error-banner]")).toBeNull();
  click(byTestId("vocab-filter-lang"));
  click(byTestId("vocab-filter-lang-option-fr"));
  await settle();
  expect([titles(), review().textContent]).toEqual([["fr"], "Review 2 Due"]);
  expect(document.querySelector("[role=tab][aria-selected=true]")).toBe(byTestId("home-tab-vocab"));
  expect(byTestId("vocab-filter-lang").textContent).toContain("French");
  click(review());
  expect(shown.address).toBe("/review");
  // The marked tab leads from this page to the tab itself.
  click(byTestId("home-tab-vocab"));
  expect(shown.address).toBe("/?tab=vocab");
});

test("a book says how many of its words are due, and leads to them, unless it was deleted", async () => {
  const books = [
    { bookId: "a", bookTitle: "Nebel", language: "de", count: 4, due: 1 },
    { bookId: "b", bookTitle: "Regen", language: "de", count: 4, due: 0 },
    { bookId: null, bookTitle: null, language: "fr", count: 4, due: 4 },
    // Not every backend counts the words that are due.
    { bookId: "c", bookTitle: "Wind", language: "de", count: 4 },
    // Another edition of the first book, without any words.
    { bookId: "d", bookTitle: "Nebel", language: "de", count: 0, due: 0 },
  ];
  const languageCounts = [{ language: "de", count: 5 }];
  const summary = async () => ({ books, total: 3, totalEntries: 12, languageCounts });
  setRepositories({ vocabulary: { summary } as never });
  await showScreen(<VocabularyBooksScreen />, "/vocabulary");
  const cards = Array.from(document.querySelectorAll<HTMLElement>("[data-testid=vocab-book-card]"), (card) => [
    card.getAttribute("href"),
    ...[".vocab-card-title", ".vocab-card-due", ".vocab-card-count"].map(
      (part) => card.querySelector(part)?.textContent,
    ),
  ]);
  expect(cards).toEqual([
    ["/vocabulary/a", "Nebel", expect.stringContaining("1"), expect.stringContaining("75%")],
    ["/vocabulary/b", "Regen", "caught up", expect.stringContaining("100%")],
    [null, "Book deleted", expect.stringContaining("4"), expect.stringContaining("0%")],
    ["/vocabulary/c", "Wind", undefined, expect.not.stringContaining("%")],
    ["/vocabulary/d", "Nebel", "caught up", expect.stringMatching(/\b0%/)],
  ]);
  expect(document.body.textContent).not.toMatch(/Review \d/);
  // With a single language there is nothing to choose.
  expect(document.querySelector("[data-testid=vocab-filter-lang]")).toBeNull();
});

test("whoever has no words is told so, not that they couldn't be counted", async () => {
  const summary = vi.fn().mockRejectedValueOnce(new Error("offline"));
  summary.mockResolvedValue({ books: [], total: 0, totalEntries: 0, languageCounts: [] });
  setRepositories({ vocabulary: { summary } as never });
  await showScreen(<VocabularyBooksScreen />, "/vocabulary");
  expect(document.querySelector(".vocab-empty")).toBeNull();
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect([document.querySelector("[data-testid=error-banner]"), document.querySelector(".vocab-empty")]).toEqual([
    null,
    expect.anything(),
  ]);
});

test("nobody is said to have no words while those of the newest question are on their way", async () => {
  const answers = [0, 1].map(() => Promise.withResolvers<object>());
  const summary = vi.fn(() => answers[summary.mock.calls.length - 1]!.promise);
  setRepositories({ vocabulary: { summary } as never });
  const shown = await showScreen(<VocabularyBooksScreen />, "/vocabulary");
  act(() => shown.navigate("/vocabulary?time=week"));
  const isEmpty = async (answer: PromiseWithResolvers<object>) => {
    await act(async () => answer.resolve({ books: [], total: 0, totalEntries: 0, languageCounts: [] }));
    return document.querySelector(".vocab-empty") !== null;
  };
  expect([await isEmpty(answers[0]!), await isEmpty(answers[1]!)]).toEqual([false, true]);
});

test("the address says which page of the books is shown, and of which time", async () => {
  let due = 1;
  const summary = vi.fn(async (query: URLSearchParams) => {
    const bookOf = (name: string) => ({ bookId: name, bookTitle: name, language: "de", count: 3, due });
    const books = query.has("page") ? [bookOf(`page ${query.get("page")}`)] : Array.from("abcdefghijklm", bookOf);
    return { books, total: 13, totalEntries: 39, languageCounts: [] };
  });
  setRepositories({ vocabulary: { summary } as never });
  const shown = await showScreen(<VocabularyBooksScreen />, "/vocabulary?page=2&time=week&q=nebel");
  expect(summary.mock.calls.map(([query]) => query.toString())).toEqual([
    "page=2&pageSize=6&time=week&q=nebel",
    "time=week&q=nebel",
  ]);
  expect(byTestId("pagination").querySelector("[aria-current]")?.textContent).toBe("2");
  // The counts include the words of the other pages.
  expect(document.querySelector(".vocab-stats")?.textContent).toMatch(/39 .*13 /);
  expect(document.querySelector(".vocab-review-btn")?.textContent).toBe("Review 13 Due");
  // The window has stood open overnight.
  due = 3;
  act(() => void window.dispatchEvent(new Event("focus")));
  await settle();
  expect(document.querySelector(".vocab-review-btn")?.textContent).toBe("Review 39 Due");
  click(byTestId("pagination-next"));
  // Until the next page is there, this one stays.
  expect(document.querySelector(".vocab-card-title")?.textContent).toBe("page 2");
  await settle();
  expect([shown.address, document.querySelector(".vocab-card-title")?.textContent]).toEqual([
    expect.stringContaining("page=3"),
    "page 3",
  ]);
});

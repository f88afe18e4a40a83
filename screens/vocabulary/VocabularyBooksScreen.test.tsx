// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { VocabularyBooksScreen } from "./VocabularyBooksScreen.tsx";

test("books whose words couldn't be counted are asked for again, and then by their language", async () => {
  const books = ["de", "fr"].map((language) => ({ bookId: language, bookTitle: language, language, count: 3, due: 1 }));
  const languageCounts = books.map(({ language }) => ({ language, count: 1 }));
  const summary = vi.fn(async (query: URLSearchParams) => {
    const found = books.filter(({ language }) => [null, language].includes(query.get("lang")));
    return { books: found, total: found.length, totalEntries: 3, languageCounts };
  });
  summary.mockRejectedValueOnce(new Error("offline"));
  setRepositories({ vocabulary: { summary } as never });
  await showScreen(<VocabularyBooksScreen />, "/vocabulary");
  const titles = () => [...document.querySelectorAll(".vocab-card-title")].map(({ textContent }) => textContent);
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect(titles()).toEqual(["de", "fr"]);
  expect(document.querySelector("[data-testid=error-banner]")).toBeNull();
  click(byTestId("vocab-filter-lang"));
  click(byTestId("vocab-filter-lang-option-fr"));
  await settle();
  expect(titles()).toEqual(["fr"]);
});

test("a book says how many of its words are due, and leads to them, unless it was deleted", async () => {
  const books = [
    { bookId: "a", bookTitle: "Nebel", language: "de", count: 4, due: 1 },
    { bookId: "b", bookTitle: "Regen", language: "de", count: 4, due: 0 },
    { bookId: null, bookTitle: null, language: "fr", count: 4, due: 4 },
    // Not every backend counts those that are due.
    { bookId: "c", bookTitle: "Wind", language: "de", count: 4 },
  ];
  const summary = async () => ({ books, total: 3, totalEntries: 12, languageCounts: [] });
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
  ]);
  expect(document.body.textContent).not.toMatch(/Review \d/);
});

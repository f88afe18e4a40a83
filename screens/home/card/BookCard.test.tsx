// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter } from "react-router";
import { beforeAll, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { setFontLookup } from "#core/base/registry/fontLookup.ts";
import type { ShelfBook } from "#core/data/books/HybridBooksRepository.ts";
import { byTestId, click, render, settle } from "#design/testing/render.ts";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
import { BookCard } from "./BookCard.tsx";

const book: ShelfBook = {
  id: "b/1",
  userId: "ann",
  title: "Im Wald",
  language: "de",
  createdAt: "2026-01-01T00:00:00.000Z",
  progressRatio: 0.5,
  rawStart: null,
  lastReadAt: null,
  library: "cloud",
};

beforeAll(async () => {
  setLogger(
    createLogger(
      () => {},
      () => {},
    ),
  );
  setFontLookup(desktopFontLookup);
  await loadMessages("en");
});

function hover() {
  const frame = document.querySelector("[data-book-id]")!;
  act(() => void frame.dispatchEvent(new MouseEvent("mouseover", { bubbles: true })));
}

test("a card deletes its book at the second press", () => {
  const deleted: string[] = [];
  const onDelete = (id: string) => deleted.push(id) > 0;
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={onDelete} onRename={() => {}} />
    </MemoryRouter>,
  );
  hover();
  expect(byTestId("book-settings-btn").getAttribute("href")).toBe("/books/b%2F1/settings");
  click(byTestId("book-delete-btn"));
  expect(deleted).toEqual([]);
  click(byTestId("book-delete-btn"));
  expect(deleted).toEqual(["b/1"]);
});

test("a book that couldn't be deleted can be deleted again", async () => {
  const onDelete = vi.fn(async () => false);
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={onDelete} onRename={() => {}} />
    </MemoryRouter>,
  );
  for (const times of [1, 2]) {
    hover();
    click(byTestId("book-delete-btn"));
    click(byTestId("book-delete-btn"));
    await settle();
    expect(onDelete).toHaveBeenCalledTimes(times);
  }
});

test("the card of a book's words leads to them and has its acts in place of a delete tab", () => {
  const reviewed: string[] = [];
  const acts = { vocab: { label: "Review", count: 3, onClick: () => reviewed.push("b/1") } };
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={() => false} onRename={() => {}} mastery={{ to: "/vocabulary/b%2F1", acts }} />
    </MemoryRouter>,
  );
  hover();
  expect(document.querySelector(".book-card-link")!.getAttribute("href")).toBe("/vocabulary/b%2F1");
  expect(document.querySelector('[data-testid="book-delete-btn"]')).toBe(null);
  click(byTestId("book-card-vocab"));
  expect(reviewed).toEqual(["b/1"]);
});

// @vitest-environment happy-dom
import { act } from "react";
import { MemoryRouter } from "react-router";
import { beforeAll, expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import { createLogger, setLogger } from "#core/base/logging/clientLogger.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import { setFontLookup } from "#core/base/registry/fontLookup.ts";
import type { ShelfBook } from "#core/data/books/loadShelf.ts";
import { LinkNavigatorContext } from "#design/interaction/useInAppLink.ts";
import { byTestId, click, pointer, press, render, type } from "#design/testing/render.ts";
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
  setApiOrigin("https://backend.test");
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

test("whoever goes through a card by key finds its tabs, for as long as the focus is in it", () => {
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={() => true} onRename={() => {}} />
    </MemoryRouter>,
  );
  const hasTabs = () => document.querySelector("[data-testid=book-settings-btn]") !== null;
  const link = document.querySelector<HTMLElement>(".book-card-link")!;
  act(() => link.focus());
  expect(hasTabs()).toBe(true);
  // While the focus moves from the card to its tab, neither of them has it.
  const leaving = new FocusEvent("focusout", { bubbles: true, relatedTarget: byTestId("book-settings-btn") });
  act(() => void link.dispatchEvent(leaving));
  act(() => byTestId("book-settings-btn").focus());
  expect(hasTabs()).toBe(true);
  act(() => byTestId("book-settings-btn").blur());
  expect(hasTabs()).toBe(false);
});

test("a book that is being deleted says so, and one that couldn't be deleted can be deleted again", async () => {
  let answer = (_isDeleted: boolean) => {};
  const onDelete = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)));
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={onDelete} onRename={() => {}} />
    </MemoryRouter>,
  );
  for (const times of [1, 2]) {
    hover();
    click(byTestId("book-delete-btn"));
    click(byTestId("book-delete-btn"));
    expect(document.querySelector("[role=status]")?.textContent).toBe("Deleting…");
    expect(document.querySelector("[data-testid=book-delete-btn]")).toBeNull();
    await act(async () => answer(false));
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
  expect(document.querySelector("[data-testid=book-speaker]")).toBeNull();
  expect(document.querySelector('[data-testid="book-delete-btn"]')).toBe(null);
  // Its title offers no change that nothing would save.
  click(byTestId("book-card-title"));
  expect(document.querySelector("input")).toBeNull();
  click(byTestId("book-card-vocab"));
  expect(reviewed).toEqual(["b/1"]);
});

test("in a narrow window a long press opens a menu in place of the book, and its delete asks once more", () => {
  vi.useFakeTimers();
  vi.stubGlobal("innerWidth", 500);
  const [onDelete, onRename, opened] = [vi.fn(() => true), vi.fn(), vi.fn()];
  render(
    <MemoryRouter>
      <LinkNavigatorContext value={opened}>
        <BookCard book={book} onDelete={onDelete} onRename={onRename} />
      </LinkNavigatorContext>
    </MemoryRouter>,
  );
  const title = byTestId("book-status");
  const tap = (ms: number) => {
    pointer(title, "pointerdown", 5, 5, { pointerType: "touch" });
    act(() => vi.advanceTimersByTime(ms));
    pointer(title, "pointerup", 5, 5, { pointerType: "touch" });
    click(title);
  };
  tap(600);
  click(byTestId("menu-rename"));
  const field = byTestId("editable-title").querySelector("input")!;
  type(field, "Im Moor");
  press(field, "Enter");
  expect(onRename.mock.calls).toEqual([["b/1", "Im Moor"]]);
  tap(600);
  expect(opened).not.toHaveBeenCalled();
  click(byTestId("menu-delete"));
  expect([onDelete.mock.calls, byTestId("menu-delete").textContent]).toEqual([[], "Click again to delete"]);
  click(byTestId("menu-delete"));
  expect(onDelete).toHaveBeenCalledOnce();
  expect(document.querySelector("[data-testid=menu-delete]")).toBeNull();
  tap(600);
  click(document.querySelector<HTMLElement>("[role=menuitem][href='/books/b%2F1/settings']")!);
  expect(document.querySelector("[data-testid=menu-delete]")).toBeNull();
  tap(100);
  expect(opened.mock.calls).toEqual([["/read/b%2F1"]]);
  // A second press on "Delete" is ignored while the book is being deleted.
  tap(600);
  for (const _press of [1, 2]) click(byTestId("menu-delete"));
  expect(onDelete).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const ofWords = { to: "/vocabulary/b", acts: { vocab: { label: "Review", count: 3, onClick() {} } } };

test.each([
  ["in a wide window", 1280, undefined],
  ["on the card of a book's words", 500, ofWords],
])("a long press %s opens no menu", (_where, width, mastery) => {
  vi.useFakeTimers();
  vi.stubGlobal("innerWidth", width);
  render(
    <MemoryRouter>
      <BookCard book={book} onDelete={() => true} onRename={() => {}} mastery={mastery} />
    </MemoryRouter>,
  );
  pointer(byTestId("book-info"), "pointerdown", 5, 5, { pointerType: "touch" });
  act(() => void vi.advanceTimersByTime(600));
  expect(document.querySelector("[data-testid=book-context-menu]")).toBeNull();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("whoever leaves the delete button has not asked for a deletion", () => {
  const [onDelete, opened] = [vi.fn(() => true), vi.fn()];
  render(
    <MemoryRouter>
      <LinkNavigatorContext value={opened}>
        <BookCard book={book} onDelete={onDelete} onRename={() => {}} />
      </LinkNavigatorContext>
    </MemoryRouter>,
  );
  hover();
  click(byTestId("book-delete-btn"));
  const leave = () =>
    act(
      () => void document.querySelector("[data-book-id]")!.dispatchEvent(new MouseEvent("mouseout", { bubbles: true })),
    );
  // The question stays until it is answered.
  leave();
  act(() => void byTestId("book-delete-btn").dispatchEvent(new FocusEvent("focusout", { bubbles: true })));
  expect(document.querySelector("[data-testid=book-delete-btn]")).toBeNull();
  hover();
  click(byTestId("book-delete-btn"));
  const press = new MouseEvent("click", { bubbles: true, cancelable: true });
  act(() => void byTestId("book-delete-cancel").dispatchEvent(press));
  // The card around it is a link, which the browser would follow.
  expect(press.defaultPrevented).toBe(true);
  click(byTestId("book-delete-btn"));
  expect([onDelete.mock.calls, opened.mock.calls]).toEqual([[], []]);
});

test.each<[string, Partial<ShelfBook>, string]>([
  ["is being worked on", { status: "processing" }, "Processing..."],
  ["could not be read", { status: "error" }, "Processing failed"],
  ["is out of reach", { outOfReach: true }, "Unreachable"],
])("a book that %s says so and can't be opened", (_what, state, said) => {
  render(
    <MemoryRouter>
      <BookCard book={{ ...book, ...state }} onDelete={() => true} onRename={() => {}} />
    </MemoryRouter>,
  );
  expect(document.querySelector("a.book-card-link")).toBeNull();
  expect(byTestId("book-info").textContent).toContain(said);
  expect(document.querySelector("[data-disabled]")).not.toBeNull();
});

test("a card says where its book is kept, and shows the paper and the face that the book has", () => {
  const prefs = { readerBgColorLight: "#fdf6e3", fontPerLanguage: { de: "cormorant-garamond" } };
  render(
    <MemoryRouter>
      <BookCard book={{ ...book, id: "local_1", prefs }} onDelete={() => true} onRename={() => {}} />
    </MemoryRouter>,
  );
  expect(byTestId("book-info").textContent).toContain("This computer");
  const { style } = document.querySelector<HTMLElement>(".book-card")!;
  expect(["--card-bg", "--book-font"].map((name) => style.getPropertyValue(name))).toEqual([
    "#fdf6e3",
    expect.stringContaining("Cormorant Garamond"),
  ]);
});

test("a cover that can't be loaded gives way to one of our own", () => {
  const card = (coverUrl: string) => (
    <MemoryRouter>
      <BookCard book={{ ...book, coverUrl }} onDelete={() => true} onRename={() => {}} />
    </MemoryRouter>
  );
  const { rerender } = render(card("https://x.test/a.png"));
  expect(document.querySelector("[data-testid=generated-cover-art]")).toBeNull();
  act(() => void byTestId("book-card-cover-image").dispatchEvent(new Event("error")));
  expect(byTestId("generated-cover-art").textContent).toContain("Im Wald");
  expect(byTestId("generated-cover-art").lang).toBe(book.language);
  rerender(card("https://x.test/b.png"));
  expect(byTestId<HTMLImageElement>("book-card-cover-image").src).toBe("https://x.test/b.png");
});

// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import { tWithMessages } from "#core/base/locale/messages.ts";
import { setApiOrigin } from "#core/base/registry/apiOrigin.ts";
import type { MetadataBody } from "#core/data/backend/records/books.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, press, settle, setWindowWidth, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { BookSettingsRoute } from "./BookSettingsScreen.tsx";

const ISBN = "9783161484100";
const updateMetadata = vi.fn<(body: MetadataBody) => Promise<void>>();

beforeEach(() => {
  setApiOrigin("https://backend.test");
  updateMetadata.mockReset().mockResolvedValue();
  const loadDetail = async (id: string) => ({
    book: {
      id,
      title: `Titel ${id}`,
      author: "Anna",
      language: "de",
      coverUrl: "/covers/a.png",
      isbn13: id === "a" ? ISBN : null,
      isbn: id === "c" ? "316148410X" : null,
      ...(id === "a" && { publisher: "Insel", publishedYear: 1901, subjects: ["Wald", "See", "Wald"] }),
    },
    toc: [],
  });
  const getBookSettings = async (id: string) => ({ prefs: {}, book: { id, title: id, language: "de" } });
  setRepositories({ books: { loadDetail, updateMetadata } as never, preferences: { getBookSettings } as never });
});

const bookSettings = (
  <Routes>
    <Route path="/books/:bookId/settings" element={<BookSettingsRoute />} />
    <Route path="*" element={<p />} />
  </Routes>
);
const field = (name: string) => byTestId<HTMLInputElement>(`book-meta-${name}`);
async function write(name: string, text: string): Promise<void> {
  act(() => field(name).focus());
  type(field(name), text);
  act(() => field(name).blur());
  await settle();
}

test("a book that can't be loaded says so", async () => {
  setRepositories({ books: { loadDetail: () => Promise.reject(new Error("offline")) } as never });
  await showScreen(bookSettings, "/books/a/settings");
  expect(document.querySelector("main")?.textContent).not.toBe("");
});

test("a book's settings lead to those of all books", async () => {
  const shown = await showScreen(bookSettings, "/books/a/settings");
  click(document.querySelector<HTMLElement>("main a")!);
  expect([shown.address, shown.hash]).toEqual(["/settings", "#reading"]);
});

test("a title that can't be saved stays in its field, an ISBN that is none isn't sent, and neither reaches the next book", async () => {
  const screen = await showScreen(bookSettings, "/books/a/settings");
  updateMetadata.mockRejectedValueOnce(new Error("offline"));
  await write("title", "Neu");
  expect([field("title").value, useReaderStore.getState().toastMessage]).toEqual(["Neu", expect.any(String)]);
  await write("isbn", "123");
  expect([updateMetadata.mock.calls.length, field("isbn").dataset.valid]).toEqual([1, "false"]);
  expect(field("isbn").getAttribute("aria-invalid")).toBe("true");
  expect(document.body.textContent).toContain(tWithMessages("en", "settings.book.isbnInvalid"));

  act(() => screen.navigate("/books/b/settings"));
  await settle();
  expect([field("title").value, field("isbn").value]).toEqual(["Titel b", ""]);
  await write("author", "Berta");
  expect(updateMetadata.mock.lastCall).toEqual([{ action: "metadata", bookId: "b", author: "Berta" }]);
  // The author of a book can be removed, but not its title.
  await write("author", " ");
  await write("title", " ");
  expect(updateMetadata.mock.lastCall).toEqual([{ action: "metadata", bookId: "b", author: null }]);
  expect(field("title").value).toBe("Titel b");
  for (const [select, language] of [
    ["book-meta-language", "fr"],
    ["book-settings-hero-language", "it"],
  ] as const) {
    byTestId<HTMLSelectElement>(select).value = language;
    act(() => void byTestId(select).dispatchEvent(new Event("change", { bubbles: true })));
    await settle();
    expect(updateMetadata.mock.lastCall).toEqual([{ action: "metadata", bookId: "b", language }]);
  }
});

test("what the ISBN tells of a book is shown, and of the next one nothing while nobody knows it", async () => {
  const screen = await showScreen(bookSettings, "/books/a/settings");
  const told = () =>
    ["publisher", "published-year", "subject"].map((part) =>
      Array.from(document.querySelectorAll(`[data-testid=book-meta-${part}]`), ({ textContent }) => textContent),
    );
  expect(told()).toEqual([["Insel"], ["1901"], ["Wald", "See"]]);
  act(() => screen.navigate("/books/b/settings"));
  await settle();
  expect(told()).toEqual([[""], [""], []]);
  act(() => screen.navigate("/books/c/settings"));
  await settle();
  expect(field("isbn").value).toBe("316148410X");
});

test("what is written on the cover is saved when its field is left, by Enter too, and only what has changed", async () => {
  await showScreen(bookSettings, "/books/a/settings");
  const [title, author] = [
    document.querySelector<HTMLInputElement>(".book-hero-input-title")!,
    byTestId<HTMLInputElement>("book-settings-hero-author-input"),
  ];
  for (const [input, text] of [
    [title, "Neu"],
    [author, " Anna "],
    [author, "Berta"],
    [field("isbn"), ""],
    [field("isbn"), "978-0-306-40615-7"],
  ] as const) {
    act(() => input.focus());
    type(input, text);
    press(input, "Enter", { isComposing: true });
    expect(document.activeElement).toBe(input);
    press(input, "Enter");
    expect(document.activeElement).not.toBe(input);
    await settle();
  }
  const changes = [{ title: "Neu" }, { author: "Berta" }, { isbn: null }, { isbn: "978-0-306-40615-7" }];
  expect(updateMetadata.mock.calls).toEqual(changes.map((change) => [{ action: "metadata", bookId: "a", ...change }]));

  const photo = byTestId<HTMLImageElement>("book-hero-photo");
  expect(photo.src).toBe("https://backend.test/covers/a.png");
  act(() => void photo.dispatchEvent(new Event("error")));
  expect(byTestId("book-settings-hero-cover").textContent).toBe("T");
});

test.each([
  ["where its reader came from", 1, "/vocabulary"],
  ["to the shelf, when that was nowhere", 0, "/"],
])("the way back from a book's settings leads %s", async (_where, idx, address) => {
  const shown = await showScreen(bookSettings, "/vocabulary");
  act(() => shown.navigate("/books/a/settings"));
  await settle();
  history.replaceState({ idx }, "");
  click(byTestId("settings-mobile-back"));
  await settle();
  expect(shown.address).toBe(address);
});

test("how a book is shown can be changed once it is known, and is asked for again where that has failed", async () => {
  const ofAllBooks = { ...ReadingPreferences.DEFAULT, readerTexture: "laid", readerBgColorLight: "#f5efe2" };
  Object.assign(ofAllBooks, { fontSize: 24, fontSizeIsDefault: false });
  useReadingPrefsStore.setState({ status: "ready", prefs: ofAllBooks });
  const late = Promise.withResolvers<object>();
  const getBookSettings = vi.fn().mockReturnValueOnce(late.promise);
  const getReadingPrefs = async () => ({ prefs: ofAllBooks });
  setRepositories({ preferences: { getBookSettings, getReadingPrefs } as never });
  await showScreen(bookSettings, "/books/a/settings");
  const size = () => document.querySelector<HTMLInputElement>("[data-testid=settings-font-size-range]")?.value;
  expect(size()).toBeUndefined();
  await act(async () => late.reject(new Error("offline")));
  expect(byTestId("error-banner").textContent).not.toBe("");
  act(() => useReadingPrefsStore.setState({ status: "error" }));
  getBookSettings.mockResolvedValue({ prefs: { fontSize: 27 }, book: { id: "a", title: "a", language: "de" } });
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect([size(), getBookSettings.mock.lastCall]).toEqual(["27", ["a"]]);
  // What the book's settings don't change is as in all books.
  expect(document.querySelector("[data-instance=settings-reader-texture-laid]")?.getAttribute("aria-pressed")).toBe(
    "true",
  );
  // A colour can be taken back only where it was chosen.
  expect(document.querySelector("[data-testid=settings-reader-bg-color-light-reset]")).toBeNull();
  // A book can also be given its own font and paper in a small window.
  const restoreWidth = setWindowWidth(640);
  for (const part of ["book-font-picker", "texture-swatch"]) expect(byTestId(part)).toBeTruthy();
  restoreWidth();
  const prefs = () => useBookPrefsStore.getState().prefs;
  type(byTestId<HTMLInputElement>("settings-font-size-range"), "25");
  const preview = document.querySelector<HTMLElement>("[data-instance=settings-font-size-preview]");
  expect(preview?.style.getPropertyValue("--rp-fs")).toBe("25px");
  expect(document.body.textContent).toContain(tWithMessages("en", "reader.recall.hintBook"));
  const covered = () => ofAllBooks.recallKinds.map((kind) => byTestId<HTMLInputElement>(`recall-kind-${kind}`).checked);
  expect(covered()).not.toContain(false);
  click(byTestId(`recall-kind-${ofAllBooks.recallKinds[0]}`));
  expect([prefs(), covered()[0]]).toEqual([{ fontSize: 25, recallKinds: ofAllBooks.recallKinds.slice(1) }, false]);
  click(byTestId("settings-font-picker-add"));
  expect(prefs().fontPerLanguage).toEqual({ de: "eb-garamond" });
  click(byTestId("settings-font-select-de"));
  const other = document.querySelector<HTMLElement>('[data-testid^="settings-font-option-de-"][aria-pressed=false]')!;
  click(other);
  expect(other.dataset.testid).toBe(`settings-font-option-de-${prefs().fontPerLanguage?.de}`);
  click(byTestId("settings-font-remove-de"));
  expect(prefs().fontPerLanguage?.de).toBeUndefined();
  click(byTestId("settings-book-scope-reset"));
  expect([prefs(), size(), document.querySelector("[data-testid=settings-book-scope-reset]")]).toEqual([
    {},
    "24",
    null,
  ]);
  // As long as no text size was chosen, it is that of the window.
  act(() => useReadingPrefsStore.setState({ prefs: ReadingPreferences.DEFAULT }));
  expect(size()).toBe("20");
});

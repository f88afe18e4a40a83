// @vitest-environment happy-dom
import { act } from "react";
import { Route, Routes } from "react-router";
import { beforeEach, expect, test, vi } from "vitest";
import type { MetadataBody } from "#core/data/backend/records/books.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useBookPrefsStore } from "#core/reader/preferences/useBookPrefsStore.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, settle, type } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { BookSettingsRoute } from "./BookSettingsScreen.tsx";

const updateMetadata = vi.fn<(body: MetadataBody) => Promise<void>>();

beforeEach(() => {
  updateMetadata.mockReset().mockResolvedValue();
  const loadDetail = async (id: string) => ({
    book: { id, title: `Titel ${id}`, author: "Anna", language: "de" },
    toc: [],
  });
  const getBookSettings = async (id: string) => ({ prefs: {}, book: { id, title: id, language: "de" } });
  setRepositories({ books: { loadDetail, updateMetadata } as never, preferences: { getBookSettings } as never });
});

const field = (name: string) => byTestId<HTMLInputElement>(`book-meta-${name}`);
async function write(name: string, text: string): Promise<void> {
  act(() => field(name).focus());
  type(field(name), text);
  act(() => field(name).blur());
  await settle();
}

test("a book that can't be loaded says so", async () => {
  setRepositories({ books: { loadDetail: () => Promise.reject(new Error("offline")) } as never });
  const route = <Route path="/books/:bookId/settings" element={<BookSettingsRoute />} />;
  await showScreen(<Routes>{route}</Routes>, "/books/a/settings");
  expect(document.querySelector("main")?.textContent).not.toBe("");
});

test("a title that can't be saved stays in its field, an ISBN that is none isn't sent, and neither reaches the next book", async () => {
  const route = <Route path="/books/:bookId/settings" element={<BookSettingsRoute />} />;
  const screen = await showScreen(<Routes>{route}</Routes>, "/books/a/settings");
  updateMetadata.mockRejectedValueOnce(new Error("offline"));
  await write("title", "Neu");
  expect([field("title").value, useReaderStore.getState().toastMessage]).toEqual(["Neu", expect.any(String)]);
  await write("isbn", "123");
  expect([updateMetadata.mock.calls.length, field("isbn").dataset.valid]).toEqual([1, "false"]);

  act(() => screen.navigate("/books/b/settings"));
  await settle();
  expect([field("title").value, field("isbn").value]).toEqual(["Titel b", ""]);
  await write("author", "Berta");
  expect(updateMetadata.mock.lastCall).toEqual([{ action: "metadata", bookId: "b", author: "Berta" }]);
  // A book may be nobody's, but has a title.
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

test("how a book is shown can be changed once it is known, and is asked for again where that has failed", async () => {
  useReadingPrefsStore.setState({ status: "ready", prefs: { ...ReadingPreferences.DEFAULT, readerTexture: "laid" } });
  const late = Promise.withResolvers<object>();
  const getBookSettings = vi.fn().mockReturnValueOnce(late.promise);
  setRepositories({ preferences: { getBookSettings } as never });
  const route = <Route path="/books/:bookId/settings" element={<BookSettingsRoute />} />;
  await showScreen(<Routes>{route}</Routes>, "/books/a/settings");
  const size = () => document.querySelector<HTMLInputElement>("[data-testid=settings-font-size-range]")?.value;
  expect(size()).toBeUndefined();
  await act(async () => late.reject(new Error("offline")));
  getBookSettings.mockResolvedValue({ prefs: { fontSize: 27 }, book: { id: "a", title: "a", language: "de" } });
  click(byTestId("error-banner").querySelector("button")!);
  await settle();
  expect(size()).toBe("27");
  // What it doesn't change is as in all books.
  expect(document.querySelector("[data-instance=settings-reader-texture-laid]")?.getAttribute("aria-pressed")).toBe(
    "true",
  );
  click(byTestId("settings-font-picker-add"));
  const prefs = () => useBookPrefsStore.getState().prefs;
  expect(prefs()).toEqual({ fontSize: 27, fontPerLanguage: { de: "eb-garamond" } });
  click(byTestId("settings-font-remove-de"));
  expect(prefs().fontPerLanguage?.de).toBeUndefined();
  click(byTestId("settings-book-scope-reset"));
  expect(prefs()).toEqual({});
});

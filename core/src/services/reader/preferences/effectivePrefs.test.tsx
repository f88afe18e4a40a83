// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { setFontLookup } from "#core/base/registry/fontLookup.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import type { BookOverrides } from "#core/data/backend/records/preferences.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { forgetPersonalState, savePersonalState } from "#core/session/onPersonLeaves.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { render, settle } from "#design/testing/render.ts";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
import { useReaderStore } from "../useReaderStore.ts";
import { useReaderBackground, useReaderFontFamily, useReaderPaperColor } from "./effectivePrefs.ts";
import { ReadingPreferences } from "./readingPreferences.ts";
import { useBookPrefsLoad, useBookPrefsStore } from "./useBookPrefsStore.ts";
import { useLoadReadingPrefs } from "./useLoadReadingPrefs.ts";
import { usePageColorOverrides } from "./usePageColorOverrides.ts";
import { useReadingPrefsStore } from "./useReadingPrefsStore.ts";

/**
 * `Page` writes here what the hooks return at each render, so a test reads it once `act` has let
 * the render finish.
 */
let shown: { font?: string; paper?: string; tint?: object };
function Page() {
  usePageColorOverrides();
  shown = { font: useReaderFontFamily(), paper: useReaderPaperColor(), tint: useReaderBackground() };
  return null;
}

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  installMemoryPlatform();
  setFontLookup(desktopFontLookup);
  // Italian is given a Chinese font on purpose, to bring its quotation marks into play, and French
  // is left out, so that the default font is used for it.
  const prefs = ReadingPreferences.fromRaw({
    fontPerLanguage: { de: "cormorant-garamond", ja: "noto-serif-jp", zh: "noto-serif-sc", it: "noto-serif-sc" },
    readerBgColorLight: "#fffdf5",
    readerBgColorDark: "#1c1a17",
  });
  // The state is set directly, so this test needs no repository to load from.
  useReadingPrefsStore.setState({ prefs, status: "ready" });
});

test("a book has the font of its language and the paper of the hour, and the window no other than that", () => {
  // The language serves as the id too, so each call opens a different book.
  const open = (language: string, content: string) =>
    act(() => useReaderStore.getState().setBook({ id: language, language, content } as Book));
  render(<Page />);
  open("de", "Es regnet.");
  expect(shown.font).toMatch(/^"Cormorant Garamond"/);
  open("ja", "雨が降る。");
  expect(shown.font).toMatch(/^"Noto Serif JP/);
  open("zh", "下雨了。");
  expect(shown.font).toMatch(/^"Noto Serif SC/);
  // The chosen font's quotation marks are as wide as a Chinese character, so others are used.
  open("it", "Piove.");
  expect(shown.font).toMatch(/^"Noto Serif Marks", "Noto Serif SC/);
  open("fr", "Il pleut.");
  // No font is chosen for French, so `readerFontFamily` falls back to the font of `defaultFontId`.
  expect(shown.font).toMatch(/^"EB Garamond"/);

  // These variables are set on the root element and so hold for the whole window. One that isn't
  // set reads as an empty string.
  const colours = () =>
    ["--brand-page", "--night-page", "--night-phone-page"].map((name) =>
      document.documentElement.style.getPropertyValue(name),
    );
  act(() => useReaderStore.getState().setTheme("dark"));
  expect([shown.paper, colours()]).toEqual(["#1c1a17", ["", "#1c1a17", "#1c1a17"]]);
  // Going back to light has to remove the two night variables again, not only set the one for the
  // day.
  act(() => useReaderStore.getState().setTheme("light"));
  expect([shown.paper, colours()]).toEqual(["#fffdf5", ["#fffdf5", "", ""]]);
  // A colour of the open book alone changes the reader's paper and tint, while the window around
  // it keeps `#fffdf5`, the colour for all books.
  act(() => useBookPrefsStore.setState({ prefs: { readerBgColorLight: "#eeeeee" } }));
  expect(shown.tint).toEqual({ "--paper-reader-tint": "#eeeeee" });
  expect([shown.paper, colours()]).toEqual(["#eeeeee", ["#fffdf5", "", ""]]);
});

function OpenBook({ id }: { id: string }) {
  useBookPrefsLoad(id);
  return null;
}

test("each book that is opened is shown as was chosen for it", async () => {
  const sizes: Record<string, number> = { a: 15, b: 23 };
  const getBookSettings = async (id: string) => ({ prefs: { fontSize: sizes[id] }, book: { title: id } });
  setRepositories({ preferences: { getBookSettings } as never });
  const { rerender } = render(<OpenBook id="a" />);
  for (const id of ["a", "b"]) {
    // The same component gets a new id instead of being mounted anew, so the hook itself has to
    // notice that the book changed.
    rerender(<OpenBook id={id} />);
    await settle();
    expect(useBookPrefsStore.getState()).toMatchObject({ bookId: id, prefs: { fontSize: sizes[id] } });
  }
});

function Window() {
  useLoadReadingPrefs();
  return null;
}

test("whoever signs in has their own preferences, what another computer changes from the next book on, and after a restart what wasn't saved", async () => {
  let stored = ReadingPreferences.fromRaw({ fontSize: 23 });
  const getReadingPrefs = vi.fn(async () => ({ prefs: stored }));
  const getBookSettings = async () => ({ prefs: {}, book: { title: "", language: "de" } });
  // There are no methods for saving here, so each attempt to save fails. The end of the test
  // relies on that.
  setRepositories({ preferences: { getReadingPrefs, getBookSettings } as never });
  const sizeOnceSettled = async () => {
    await settle();
    return useReadingPrefsStore.getState().prefs.fontSize;
  };
  forgetPersonalState();
  render(<Window />);
  expect(await sizeOnceSettled()).toBe(ReadingPreferences.DEFAULT.fontSize);
  act(() => useAuthStore.setState({ user: { id: "ann" } as never }));
  expect(await sizeOnceSettled()).toBe(23);
  // One call in all: nothing was asked for while nobody was signed in, and signing in asked once.
  expect(getReadingPrefs).toHaveBeenCalledOnce();
  stored = ReadingPreferences.fromRaw({ fontSize: 15 });
  // Two books are opened in a row, yet the number of calls goes from one to two only, so both
  // share one refresh.
  for (const id of ["passed over", "next"]) act(() => useReaderStore.getState().setBook({ id, content: "" } as Book));
  await expect.poll(sizeOnceSettled).toBe(15);
  expect(getReadingPrefs).toHaveBeenCalledTimes(2);

  await act(() => useBookPrefsStore.getState().load("next"));
  for (const store of [useReadingPrefsStore, useBookPrefsStore]) act(() => store.getState().setFontSize(28));
  // The change can't be saved before another book is opened.
  await act(() => useBookPrefsStore.getState().load("passed over"));
  // As when the window closes: what is unsaved has to be put aside by now, since the next line
  // drops what is in memory.
  window.dispatchEvent(new Event("pagehide"));
  act(forgetPersonalState);
  // The repository still answers with 15, so 28 can only come from what was put aside.
  expect(await sizeOnceSettled()).toBe(28);
  await act(() => useBookPrefsStore.getState().load("next"));
  // The stored settings of this book are empty, so its 28 was put aside too, apart from the one
  // for all books.
  expect(useBookPrefsStore.getState().prefs).toEqual({ fontSize: 28 });
});

test("a book whose settings were cleared when they couldn't be saved is without them at the next start", async () => {
  const stored: Record<string, BookOverrides> = { a: { fontSize: 28 } };
  let isDiskFull = true;
  const getBookSettings = async (id: string) => ({ prefs: stored[id] ?? {}, book: { title: id } });
  // While the disk is full nothing is deleted, so `stored` still has 28 when the book is loaded
  // again.
  const deleteBookSettings = async (id: string) => {
    if (isDiskFull) throw new Error("disk full");
    delete stored[id];
  };
  setRepositories({ preferences: { getBookSettings, deleteBookSettings } as never });
  await useBookPrefsStore.getState().load("a");
  // Clearing doesn't throw when the deletion fails; it is left to be done later.
  await useBookPrefsStore.getState().clear();
  window.dispatchEvent(new Event("pagehide"));
  forgetPersonalState();

  isDiskFull = false;
  await useBookPrefsStore.getState().load("a");
  // Book a is still stored with 28. That it shows nothing proves that the clearing itself was
  // remembered and goes before what is read.
  expect(useBookPrefsStore.getState().prefs).toEqual({});
  // This carries out the deletion that was outstanding, without waiting for a timer.
  await savePersonalState();
  expect(stored).toEqual({});
});

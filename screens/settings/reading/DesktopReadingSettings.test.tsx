// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { byTestId, click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { DesktopReadingSettings } from "./DesktopReadingSettings.tsx";

beforeEach(async () => {
  const getReadingPrefs = async () => ({ prefs: ReadingPreferences.DEFAULT });
  const putReadingPrefs = vi.fn(async (prefs: ReadingPreferences) => ({ prefs }));
  setRepositories({ preferences: { getReadingPrefs, putReadingPrefs } as never });
  await useReadingPrefsStore.getState().load();
});
afterEach(forgetPersonalState);

const prefs = () => useReadingPrefsStore.getState().prefs;
const buttons = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];

test("paper, texture and fonts are chosen, and given back", async () => {
  await showScreen(<DesktopReadingSettings />);
  click(byTestId("texture-swatch"));
  expect(prefs().readerTexture).not.toBeNull();
  click(byTestId("settings-reader-texture-none"));
  expect(prefs().readerTexture).toBeNull();
  click(buttons('[data-testid^="settings-reader-bg-color-dark"]')[0]!);
  expect([prefs().readerBgColorDark, prefs().readerBgColorLight]).toEqual([expect.stringMatching(/^#/), null]);
  click(byTestId("settings-reader-bg-color-dark-reset"));
  expect(prefs().readerBgColorDark).toBeNull();

  click(byTestId("settings-add-language-btn"));
  click(byTestId("settings-add-language-option-ja"));
  expect(prefs().fontPerLanguage).toEqual({ ...ReadingPreferences.DEFAULT.fontPerLanguage, ja: "noto-serif-jp" });
  expect(document.querySelector("[data-testid=settings-add-language-dialog]")).toBeNull();
});

test("the chosen ink is edited and removed, and a new one is chosen at once", async () => {
  await showScreen(<DesktopReadingSettings />);
  const chosen = () =>
    buttons('[data-testid^="ink-palette-color-"]').findIndex((dot) => dot.getAttribute("aria-pressed") === "true");
  const count = prefs().ink.palette.length;
  click(byTestId("ink-palette-add"));
  expect([prefs().ink.palette.length, chosen()]).toEqual([count + 1, count]);
  // As by another computer.
  act(() => useReadingPrefsStore.getState().removePaletteColor(count));
  expect(chosen()).toBe(count - 1);
  const last = prefs().ink.palette.at(-1);
  click(byTestId("ink-palette-remove"));
  expect([prefs().ink.palette.includes(last!), chosen()]).toEqual([false, count - 2]);
});

test("each size of window has its page turn, each language its font, and the theme may follow the hour", async () => {
  await showScreen(<DesktopReadingSettings />);
  click(byTestId("page-turn-m"));
  click(byTestId("page-turn-m-option-fade"));
  expect(prefs().pageTurn).toEqual({ ...ReadingPreferences.DEFAULT.pageTurn, m: "fade" });
  for (const language of ["ja", "fr"]) {
    click(byTestId("settings-add-language-btn"));
    click(byTestId(`settings-add-language-option-${language}`));
  }
  const { ja } = prefs().fontPerLanguage;
  click(byTestId("settings-add-language-btn"));
  expect(buttons("[data-testid=settings-add-language-option-ja]")).toEqual([]);
  click(byTestId("settings-add-language-cancel"));
  click(byTestId("settings-font-select-fr"));
  const other = buttons('[data-testid^="settings-font-option-fr-"][aria-pressed=false]')[0]!;
  click(other);
  expect([other.dataset.testid, other.isConnected]).toEqual([
    `settings-font-option-fr-${prefs().fontPerLanguage.fr}`,
    false,
  ]);
  click(byTestId("settings-font-remove-fr"));
  expect(prefs().fontPerLanguage).toEqual({ ja });
  click(byTestId("settings-theme-auto-toggle"));
  expect(useReaderStore.getState().themeMode).toBe("auto");
  click(byTestId("settings-theme-dark"));
  expect(useReaderStore.getState()).toMatchObject({ theme: "dark", themeMode: "manual" });
});

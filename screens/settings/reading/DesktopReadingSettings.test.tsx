// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ALL_LANGS } from "#core/base/language/languages.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, doubleClick, type } from "#design/testing/render.ts";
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
  // By day, the colours for the night are dimmed.
  expect(buttons(".cdots-swatch").length && buttons("[data-dim]").map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^Dark/),
  ]);
  const colors = () => [prefs().readerBgColorLight, prefs().readerBgColorDark];
  for (const [theme, chosen] of [
    ["light", [expect.stringMatching(/^#f/), null]],
    ["dark", [null, expect.stringMatching(/^#1/)]],
  ] as const) {
    click(buttons(`[data-testid^="settings-reader-bg-color-${theme}"]`)[0]!);
    expect(colors()).toEqual(chosen);
    expect(buttons(`[data-testid^="settings-reader-bg-color-"][aria-pressed=true]`)).toEqual([
      byTestId(`settings-reader-bg-color-${theme}-${colors().find(Boolean)}`),
    ]);
    const readouts = buttons(".cdots-readout").map(({ textContent }) => textContent);
    expect(readouts).toEqual(colors().map((color) => color ?? "—"));
    click(byTestId(`settings-reader-bg-color-${theme}-reset`));
    expect(colors()).toEqual([null, null]);
  }

  click(byTestId("settings-add-language-btn"));
  // The language's name is written and read aloud as the language itself is.
  expect(byTestId("settings-add-language-option-ja").lang).toBe("ja");
  click(byTestId("settings-add-language-option-ja"));
  expect(prefs().fontPerLanguage).toEqual({ ...ReadingPreferences.DEFAULT.fontPerLanguage, ja: "noto-serif-jp" });
  expect(document.querySelector("[data-testid=settings-add-language-dialog]")).toBeNull();
});

test("the chosen ink is edited and removed, and a new one is chosen at once", async () => {
  useReaderStore.getState().setCurrentPage(openPage("Kapitel 1\n\nDer Wanderer kam."));
  await showScreen(<DesktopReadingSettings />);
  // The inks are shown on a word of the book that was read last.
  expect(byTestId("ink-palette-field").textContent).toContain("Wanderer");
  const chosen = () =>
    buttons('[data-testid^="ink-palette-color-"]').findIndex((dot) => dot.getAttribute("aria-pressed") === "true");
  const count = prefs().ink.palette.length;
  click(byTestId("ink-palette-add"));
  expect([prefs().ink.palette.length, chosen()]).toEqual([count + 1, count]);
  // The colour is removed as if by another computer.
  act(() => useReadingPrefsStore.getState().removePaletteColor(count));
  expect(chosen()).toBe(count - 1);
  const last = prefs().ink.palette.at(-1);
  keepPressesTogether();
  doubleClick(byTestId("ink-palette-remove"));
  expect([prefs().ink.palette.includes(last!), chosen()]).toEqual([false, count - 2]);
  click(byTestId("ink-palette-color-1"));
  click(byTestId("ink-palette-remove"));
  expect(chosen()).toBe(0);
  const before = prefs().ink.palette;
  click(byTestId("ink-palette-color-1"));
  type(byTestId<HTMLInputElement>("ink-hue"), "120");
  expect(prefs().ink.palette).toEqual(before.with(1, expect.any(String)));
  expect(before).not.toContain(prefs().ink.palette[1]);
});

test("once every language has a font of its own, there is none left to be added", async () => {
  const fontPerLanguage = Object.fromEntries(ALL_LANGS.map(({ id }) => [id, "eb-garamond"]));
  useReadingPrefsStore.setState({ prefs: { ...prefs(), fontPerLanguage } });
  await showScreen(<DesktopReadingSettings />);
  click(byTestId("settings-add-language-btn"));
  expect(byTestId("settings-add-language-dialog").textContent).toBe(
    "Add languageAll supported languages already have a font.",
  );
});

test("there is always an ink, and never more than there is room for", async () => {
  await showScreen(<DesktopReadingSettings />);
  const pressWhileThere = (button: string) => {
    for (let press = 0; press < 99 && buttons(`[data-testid=${button}]`)[0]; press++) click(byTestId(button));
    return [prefs().ink.palette.length, buttons(`[data-testid=${button}]`)];
  };
  expect(pressWhileThere("ink-palette-add")).toEqual([10, []]);
  expect(pressWhileThere("ink-palette-remove")).toEqual([1, []]);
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
  const toggle = byTestId("settings-font-picker-toggle");
  expect([toggle.getAttribute("aria-expanded"), toggle.textContent]).toEqual(["true", expect.stringContaining("1")]);
  click(toggle);
  expect(toggle.getAttribute("aria-expanded")).toBe("false");
  expect(buttons("[data-testid=settings-font-picker-panel]")).toEqual([]);
  for (const mode of ["auto", "manual", "auto"]) {
    click(byTestId("settings-theme-auto-toggle"));
    expect(useReaderStore.getState().themeMode).toBe(mode);
  }
  click(byTestId("settings-theme-dark"));
  expect(useReaderStore.getState()).toMatchObject({ theme: "dark", themeMode: "manual" });
});

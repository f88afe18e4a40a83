// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setRepositories } from "#core/data/repositories.ts";
import { ReadingPreferences } from "#core/reader/preferences/readingPreferences.ts";
import { useReadingPrefsStore } from "#core/reader/preferences/useReadingPrefsStore.ts";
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
});

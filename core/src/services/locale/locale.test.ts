// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { applyStoredTheme } from "./applyStoredTheme.ts";
import { formatTranslation, type TranslationValues } from "./formatTranslation.ts";
import { loadMessages, resolveStrict, tWithDesktopCatalog, tWithMessages } from "./messages.ts";
import { previewSampleFor } from "./translate.ts";
import type { UiLocale } from "./uiLocales.ts";
import { hydrateLocale, useLocaleStore } from "./useLocaleStore.ts";

beforeEach(() => {
  localStorage.clear();
  useLocaleStore.setState({ locale: "en", hydrating: true });
});

test.each<[UiLocale, string | number, string]>([
  ["en", 0, "0 words"],
  ["en", 1, "1 word"],
  ["fr", 0, "0 mot"],
  ["fr", 2, "2 mots"],
  ["ru", 21, "21 слово"],
  ["ru", 2, "2 слова"],
  ["ru", 12, "12 слов"],
  ["ru", "1 234", "1 234 слова"],
  ["zh", 5, "共 5 个生词"],
])("vocab.count in %s with %s reads %s", async (locale, count, text) => {
  await loadMessages(locale);
  expect(tWithMessages(locale, "vocab.count", { count })).toBe(text);
});

test.each<[string, UiLocale, string, TranslationValues | undefined, string]>([
  ["no values", "en", "{n} {n|day|days}", undefined, "{n} {n|day|days}"],
  ["a value that is no count", "en", "{n} {n|day|days}", { n: "1.5" }, "1.5 {n|day|days}"],
  ["a fraction", "ru", "{n} {n|день|дня|дней}", { n: 1.5 }, "1.5 дня"],
  ["a value with braces and dollars", "en", "“{query}” {page}", { query: "{page} $&", page: 3 }, "“{page} $&” 3"],
])("formatting with %s", (_case, locale, template, values, text) => {
  expect(formatTranslation(locale, template, values)).toBe(text);
});

test("a slot with the wrong number of forms fails", () => {
  expect(() => formatTranslation("ru", "{n|a|b}", { n: 1 })).toThrow(
    "plural slot for ru needs 3 forms (one/few/many), got 2",
  );
});

test.each([
  ["common.svae", 'Translation key "common.svae" in locale "en" is not a string'],
  ["home.tabs", 'Translation key "home.tabs" in locale "en" is not a string'],
  ["common.save.now", 'Translation key "common.save.now" missing in locale "en" (failed at "now")'],
  ["nowhere.save", 'Translation key "nowhere.save" missing in locale "en" (failed at "save")'],
])("looking up %s fails", async (key, message) => {
  await loadMessages("en");
  expect(() => resolveStrict("en", key)).toThrow(message);
});

test("a language picked is shown at once and survives a restart", async () => {
  await hydrateLocale();
  await useLocaleStore.getState().setLocale("de");
  expect(document.documentElement.lang).toBe("de");

  useLocaleStore.setState({ locale: "en", hydrating: true });
  await hydrateLocale();
  expect(useLocaleStore.getState()).toMatchObject({ locale: "de", hydrating: false });
  expect(tWithDesktopCatalog("de", "toc.chapterCount", { count: 5 })).toBe("5 Kapitel");
});

test("of two languages picked in a row the last one stays", async () => {
  const { setLocale } = useLocaleStore.getState();
  await Promise.all([setLocale("it"), setLocale("de")]);
  expect(useLocaleStore.getState().locale).toBe("de");
});

test("a stored language that the UI doesn't speak is ignored", async () => {
  localStorage.setItem("corvane-ui-locale", "tlh");
  await hydrateLocale();
  expect(useLocaleStore.getState()).toMatchObject({ locale: "en", hydrating: false });
});

test.each([
  ["de_DE", "Mit Corvane"],
  ["zh_TW", "用 Corvane，你可以读"],
  ["sv_SE", "Corvane lets you"],
])("a voice for %s is tried out with “%s…”", (language, beginning) => {
  expect(previewSampleFor(language)).toContain(beginning);
});

test.each([
  ["dark", "dark"],
  ["sepia", "light"],
])("the stored theme %s puts %s paper on the page", (stored, theme) => {
  localStorage.setItem("corvane-theme", stored);
  applyStoredTheme();
  expect(document.documentElement.dataset.theme).toBe(theme);
});

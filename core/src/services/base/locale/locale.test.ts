// @vitest-environment happy-dom
import { act, createElement } from "react";
import { beforeEach, expect, test } from "vitest";
import { render } from "#design/testing/render.ts";
import { flatten } from "#locales/check/catalogFaults.ts";
import { formatTranslation, type TranslationValues } from "./formatTranslation.ts";
import {
  desktopCatalog,
  loadMessages,
  messages,
  resolveStrict,
  tWithDesktopCatalog,
  tWithMessages,
} from "./messages.ts";
import { LocaleOverrideContext, previewSampleFor, useT } from "./translate.ts";
import { UI_LOCALE_IDS, type UiLocale } from "./uiLocales.ts";
import { hydrateLocale, useLocaleStore } from "./useLocaleStore.ts";

beforeEach(() => {
  localStorage.clear();
  // `hydrating` goes back to true because `useUiLocale` heeds an override only until hydration.
  // Catalogs already read stay in `messages` from one test to the next.
  useLocaleStore.setState({ locale: "en", hydrating: true });
});

/**
 * 11, 12 and 21 tell the Russian rules for the last digit and the last two digits apart. "1 234"
 * is a string: `{count}` prints it as written, while a plural slot counts it as 1234.
 */
const COUNTS = [0, 1, 2, 5, 11, 12, 21, "1 234"];

test.each<[UiLocale, string]>([
  ["en", "0 words, 1 word, 2 words, 5 words, 11 words, 12 words, 21 words, 1 234 words"],
  ["fr", "0 mot, 1 mot, 2 mots, 5 mots, 11 mots, 12 mots, 21 mots, 1 234 mots"],
  ["pt", "0 palavra, 1 palavra, 2 palavras, 5 palavras, 11 palavras, 12 palavras, 21 palavras, 1 234 palavras"],
  ["ru", "0 слов, 1 слово, 2 слова, 5 слов, 11 слов, 12 слов, 21 слово, 1 234 слова"],
  ["ja", "0 語, 1 語, 2 語, 5 語, 11 語, 12 語, 21 語, 1 234 語"],
])("words are counted in %s: %s", async (locale, texts) => {
  await loadMessages(locale);
  // For Russian, 21 ends in 1 but not in 11 and takes the first form; 1234 ends in 4, with 34 as
  // its last two digits, and takes the second.
  expect(COUNTS.map((count) => tWithMessages(locale, "vocab.count", { count })).join(", ")).toBe(texts);
});

test.each(UI_LOCALE_IDS)("once filled, no text in %s shows a brace", async (locale) => {
  await loadMessages(locale);
  const texts = Object.values(flatten({ ...messages[locale], desktop: desktopCatalog[locale] }));
  const filled = texts.flatMap((text) => {
    // Finds the names of plain places and of plural slots alike, as both begin with a brace and a
    // name. Each name gets the same count, which suits either kind.
    const names = [...text.matchAll(/\{(\w+)/g)].map((match) => match[1]!);
    return COUNTS.map((count) =>
      formatTranslation(locale, text, Object.fromEntries(names.map((name) => [name, count]))),
    );
  });
  // A brace that is left belongs to a place that `PLACEHOLDER` doesn't match. A slot with the
  // wrong number of forms throws earlier, in `pluralForm`.
  expect(filled.filter((text) => /[{}]/.test(text))).toEqual([]);
});

test.each<[string, UiLocale, string, TranslationValues | undefined, string]>([
  ["no values", "en", "{n} {n|day|days}", undefined, "{n} {n|day|days}"],
  ["a value that is no count", "en", "{n} {n|day|days}", { n: "1.5" }, "1.5 {n|day|days}"],
  ["a number in groups", "ru", "{n} {n|день|дня|дней}", { n: "1 005" }, "1 005 дней"],
  ["a fraction", "ru", "{n} {n|день|дня|дней}", { n: 0.6 }, "0.6 дня"],
  ["a value with braces and dollars", "en", "“{query}” {page}", { query: "{page} $&", page: 3 }, "“{page} $&” 3"],
])("formatting with %s", (_case, locale, template, values, text) => {
  // "1.5" fills the plain place but not the slot, since a group needs three digits after its
  // separator. "1 005" counts as 1005 and takes the third form, 0.6 the second, as fractions do in
  // Russian. The query keeps `{page}` and `$&` because the replacement is a function and its
  // result isn't scanned again.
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
  // A missing last segment leaves undefined and a group leaves an object, so both end as "not a
  // string". With segments still to go, the error names the one after the gap: "nowhere" is
  // missing, but "save" is reported.
  expect(() => resolveStrict("en", key)).toThrow(message);
});

const SaveLabel = () => useT()("common.save");

test("a language picked is shown at once and survives a restart", async () => {
  await hydrateLocale();
  render(createElement(SaveLabel));
  // `setLocale` sets the locale only after the catalog is read, so `act` has to await it before
  // the page is looked at.
  await act(() => useLocaleStore.getState().setLocale("de"));
  expect([document.documentElement.lang, document.body.textContent]).toEqual(["de", "Speichern"]);

  // Plays the restart: the store is back at its defaults while the storage keeps "de", so the
  // German below can only come from there.
  useLocaleStore.setState({ locale: "en", hydrating: true });
  await hydrateLocale();
  expect(useLocaleStore.getState()).toMatchObject({ locale: "de", hydrating: false });
  // `loadMessages` fills both catalogs at once, so the desktop texts need no step of their own.
  expect(tWithDesktopCatalog("de", "toc.chapterCount", { count: 5 })).toBe("5 Kapitel");
});

test("a page whose language is known beforehand is in it until the stored choice is read", async () => {
  for (const locale of ["en", "fr"] as const) await loadMessages(locale);
  render(createElement(LocaleOverrideContext, { value: "fr" }, createElement(SaveLabel)));
  // The store says "en" here, but the override wins while `hydrating` is true. Hydration finds
  // nothing stored, settles on "en" and ends the override's say.
  expect(document.body.textContent).toBe("Enregistrer");
  await act(() => hydrateLocale());
  expect(document.body.textContent).toBe("Save");
});

test("a stored language that the UI doesn't speak is ignored", async () => {
  localStorage.setItem("corvane-ui-locale", "tlh");
  await hydrateLocale();
  // `hydrateLocale` doesn't write "en" back, so the unknown code stays in the storage and is
  // turned down again at the next start.
  expect(useLocaleStore.getState()).toMatchObject({ locale: "en", hydrating: false });
});

test.each([
  ["de_DE", "Mit Corvane"],
  ["zh_TW", "用 Corvane，你可以读"],
  ["sv_SE", "Corvane lets you"],
])("a voice for %s is tried out with “%s…”", (language, beginning) => {
  // Only the part before "-" or "_" is compared, in lower case: "zh_TW" becomes "zh" and gets the
  // first sample whose locale begins so. Swedish has no sample and gets the English one.
  expect(previewSampleFor(language)).toContain(beginning);
});

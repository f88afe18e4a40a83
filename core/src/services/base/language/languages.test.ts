/*
 * Checks the language tables against the catalogs of the UI: the order and samples of `ALL_LANGS`,
 * the names shown for known and unknown codes, and the books that get every tool. The expected
 * values are written out, so a change to the tables has to be made here as well. Only the last
 * test reads a catalog; the others work on constants.
 */
import { expect, test } from "vitest";
import { loadMessages, tWithMessages } from "../locale/messages.ts";
import { bookLanguageLabel, hasBookLanguageLabel } from "./bookLanguageLabel.ts";
import { BOOK_LANGUAGE_CODES, BOOK_LANGUAGES, bookLanguageName, isFullFeatureBook } from "./bookLanguages.ts";
import { ALL_LANGS, firstClause, languageById, languageDisplayName } from "./languages.ts";

test("the languages of the UI lead the list, the others follow in table order", () => {
  const ids = ALL_LANGS.map(({ id }) => id);
  expect(ids).toHaveLength(78);
  // The first twelve are `UI_LOCALE_IDS` in its own order; "ig" and "id" are the first table
  // entries that the UI doesn't speak.
  expect(ids.slice(0, 14).join(" ")).toBe("en zh zh-HK ja ko de fr es pt nl it ru ig id");
  // `ALL_LANGS` is put together from two filters, so an entry that passed both would show here as
  // a repeated id.
  expect(new Set(ids).size).toBe(78);
  // Every language names its scripts, by which its fonts are chosen.
  expect(ALL_LANGS.filter(({ subsets }) => !subsets?.length)).toEqual([]);
});

test.each([
  ["it", "It was the best of times"],
  ["zh-HK", "那是最好的時代"],
  ["ja", "いろはにほへと ちりぬるを わかよたれそ つねならむ"],
  ["fr", "C'était le meilleur des temps"],
  ["pl", "It was the best of times"],
])("%s is shown with the sample %s", (id, sample) => {
  // `firstClause` cuts at the first separator, so no sample keeps its closing punctuation. A blank
  // is no separator, which is why the Japanese line keeps its four groups.
  expect(languageById(id)?.sample).toBe(sample);
});

test("a text that begins with a separator is shown whole, an unknown language by its code", () => {
  // Splitting at the dash leaves an empty first piece, and `|| text` then returns the whole text.
  expect(firstClause("— a dash first")).toBe("— a dash first");
  expect(languageDisplayName("de")).toBe("Deutsch");
  expect(languageDisplayName("tlh")).toBe("tlh");
  const labels = ["de", "sv", "tlh"].map((language) => bookLanguageLabel(language, (key) => key));
  expect(labels).toEqual(["home.langDe", "Svenska", "tlh"]);
  expect(["de", "sv"].map(hasBookLanguageLabel)).toEqual([true, false]);
});

test("books in the languages that are promised in full have every tool, and so has one that names no language", () => {
  expect(BOOK_LANGUAGE_CODES.filter((language) => isFullFeatureBook({ language }))).toEqual([
    ...["de", "en", "fr", "es", "it", "pt", "nl"],
  ]);
  expect([null, { language: "" }, { language: "tlh" }].map(isFullFeatureBook)).toEqual([true, true, false]);
  expect(["nl", "tlh"].map(bookLanguageName)).toEqual(["Dutch", "tlh"]);
});

test("a language's fonts have its own script", () => {
  // Only the first subset is compared, so a language's own script has to lead its list.
  const scripts = ["zh", "zh-HK", "ja", "ko", "ru", "de"].map((id) => languageById(id)?.subsets[0]);
  const [simplified, traditional] = ["chinese-simplified", "chinese-traditional"];
  expect(scripts).toEqual([simplified, traditional, "japanese", "korean", "cyrillic", "latin"]);
});

test("a book's language is called by its own name", async () => {
  await loadMessages("en");
  // `resolveStrict` throws while a catalog isn't read, hence the `loadMessages` before this.
  const labels = BOOK_LANGUAGES.map(({ code }) => bookLanguageLabel(code, (key) => tWithMessages("en", key)));
  expect(labels).toEqual(BOOK_LANGUAGES.map(({ name }) => name));
});

import { expect, test } from "vitest";
import type { VocabularyEntry } from "../backend/records/vocabulary.ts";
import { normalizePos, posBadge, posLabel } from "./partsOfSpeech.ts";
import { buildMarkedWordsMap, entryFormSet, markedEntryOf } from "./wordForms.ts";

test("a word of the page finds its entry by any form, case and apostrophe; of two entries the later", () => {
  const entry = (id: string, word: string, baseForm: string | null, forms: string[] | null) =>
    ({ id, word, baseForm, forms }) as VocabularyEntry;
  const map = buildMarkedWordsMap([
    entry("table", "Tisch", "der Tisch", { odd: 1 } as never),
    entry("go", "ging", "gehen", [" geht ", 7 as never]),
    entry("water", "l’eau", null, null),
    entry("walk", "geht", null, null),
    entry("friend", "amica", null, null),
    entry("tree", "l'arbre", null, null),
    entry("note", "re", null, null),
  ]);
  const words = ["TISCH", "der", "gehen", "Geht", "l'eau", "Un’amica", "l’arbre", "we’re"];
  const found = ["table", undefined, "go", "walk", "water", "friend", "tree", undefined];
  expect(words.map((word) => markedEntryOf(map, word)?.id)).toEqual(found);
});

test("of a verb with further words, only the verb is marked, and what was tapped", () => {
  const forms = (language: string, word: string, baseForm: string, ...listed: string[]) =>
    [...entryFormSet({ language, word, baseForm, forms: listed })].join(" ");
  expect(forms("en", "gave", "give up", "give", "gives", "up")).toBe("gave give gives");
  expect(forms("en", "up", "give up", "give", "up")).toBe("up give");
  expect(forms("de", "ging", "gehen", "geht", "ist", "gegangen")).toBe("ging gehen geht gegangen");
  expect(forms("de", "war", "sein", "ist")).toBe("war sein ist");
  expect(forms("de", "erinnert", "sich erinnern", "sich", "erinnerte")).toBe("erinnert erinnerte");
});

test.each([
  [" PROPN ", "noun"],
  ["ADP", "preposition"],
  ["numeral", "adjective"],
  ["interjection", "particle"],
  ["symbol", "other"],
  ["Sustantivo (f.)", "noun"],
  ["werkwoord", "verb"],
  ["Substantiv", "noun"],
  ["nom féminin", "noun"],
  ["zelfstandig naamwoord (v)", "noun"],
  ["transitive verb", "verb"],
  ["adj.", "adjective"],
  ["сущ. ж. р.", "noun"],
  ["agg.", "adjective"],
  ["定冠词（阴性）", "article"],
  ["人称代名詞", "pronoun"],
  ["Modalverb", "verb"],
  ["modal particle", "particle"],
  ["preposition + article", "preposition"],
  ["Lokaladverb", "adverb"],
  [null, "other"],
])("the tag %j means %s", (tag, category) => {
  expect(normalizePos(tag)).toBe(category);
});

test.each([
  ["particle", "ja", { label: "助詞", abbreviation: "助" }],
  ["verb", "zh-HK", { label: "動詞", abbreviation: "V." }],
  ["verb", "tr", { label: "verb", abbreviation: "V." }],
  ["?", "de", { label: "Sonstige", abbreviation: "—" }],
])("%s in %s", (category, language, label) => {
  expect(posLabel(category, language)).toEqual(label);
});

test.each([
  ["verb", "en", "VERB"],
  ["article", "de", "ART"],
  ["adjective", "zh-HK", "形容詞"],
  ["other", "de", ""],
])("beside a word, %s in %s is no piece of a word: %j", (category, language, badge) => {
  expect(posBadge(posLabel(category, language))).toBe(badge);
});

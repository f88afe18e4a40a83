import { expect, test } from "vitest";
import { genderOfArticle, stripLeadingArticle } from "./articles.ts";
import { readNoun } from "./nouns.ts";

test.each([
  ["de", "Haus", "n", "das Haus", "neuter"],
  ["de", "Tür", "feminin", "die Tür", "feminine"],
  ["nl", "huis", "onzijdig", "het huis", "neuter"],
  ["nl", "deur", "vrouwelijk", "de deur", "feminine"],
  ["fr", "hôpital", "l'", "l'hôpital", "unknown"],
  ["fr", "rue", "f", "la rue", "feminine"],
  ["it", "studente", "maschile", "lo studente", "masculine"],
  ["it", "libro", "m", "il libro", "masculine"],
  ["pt", "mesa", "feminino", "a mesa", "feminine"],
  ["en", "house", "n", undefined, undefined],
  ["de", "Leute", "plural", undefined, undefined],
])("the dictionary form of the noun %s %s (%s) is %s", (language, lemma, gender, headword, named) => {
  const noun = readNoun(lemma, { posCategory: "noun", nounInfo: { gender } }, language);
  expect([noun?.headword, noun?.gender]).toEqual([headword, named]);
});

test("an article is taken off once, and only the one that was meant", () => {
  expect(stripLeadingArticle("die Diele", "die")).toBe("Diele");
  expect(["Die", "l’", "les"].map(genderOfArticle)).toEqual(["feminine", "unknown", "unknown"]);
});

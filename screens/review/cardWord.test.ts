import { expect, test } from "vitest";
import type { DueEntry } from "#core/study/review/dueWords.ts";
import { cardWordOf } from "./cardWord.ts";

const CONTEXT = "Er erwachte aus unruhigen Träumen: „Wie geht’s?“";

test.each([
  ["as it was marked", "Träumen", ["träumen"], "Träumen"],
  ["in another form than its headword", "unruhig", ["unruhig", "unruhigen"], "unruhigen"],
  ["nowhere", "Boot", null, ""],
  ["with the book's apostrophe", "geht's", null, "geht’s"],
])("a card's sentence shows the word %s", (_how, word, forms, hit) => {
  const { quote } = cardWordOf({ word, baseForm: null, forms, context: CONTEXT } as DueEntry);
  expect(quote?.hit).toBe(hit);
  expect(`${quote?.before}${hit}${quote?.after}`).toBe(CONTEXT);
});

test.each([
  [{ word: "Hunde", baseForm: "der Hund", language: "de", nounInfo: { gender: "der" } }, ["der", "Hund"], "der Hund"],
  [{ word: "l’eau", baseForm: "l'le eau", language: "fr", nounInfo: { gender: "l'" } }, ["l'", "eau"], "l'eau"],
  [{ word: "casas", baseForm: "casa", language: "es", nounInfo: { gender: "f" } }, ["la", "casa"], "la casa"],
  [{ word: "aguas", baseForm: "agua", language: "es", nounInfo: { gender: "f" } }, ["el", "agua"], "el agua"],
  [{ word: "zii", baseForm: "zio", language: "it", nounInfo: { gender: "m" } }, ["lo", "zio"], "lo zio"],
  [
    { word: "artista", baseForm: "artista", language: "it", nounInfo: { gender: "m/f" } },
    [undefined, "artista"],
    "artista",
  ],
])("a card's article belongs to its word: %j", (entry, [article, word], headword) => {
  const card = cardWordOf({ ...entry, posCategory: "noun", forms: null, context: null } as DueEntry);
  expect([card.article, card.shownWord, card.headword]).toEqual([article, word, headword]);
});

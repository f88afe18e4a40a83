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

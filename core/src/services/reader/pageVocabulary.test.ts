import { expect, test } from "vitest";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { buildMarkedWordsMap } from "#core/data/vocabulary/wordForms.ts";
import { pageVocabularyEntries, vocabMarginNumbers } from "./pageVocabulary.ts";

test("the marked words of a page are numbered from 1, each once, as they come", () => {
  const entries = [
    { id: "table", word: "Tisch", forms: ["tische"] },
    { id: "dog", word: "Hund", forms: ["hunde"] },
    { id: "elsewhere", word: "Wald", forms: [] },
  ] as unknown as VocabularyEntry[];
  const onPage = pageVocabularyEntries(
    buildMarkedWordsMap(entries),
    "Der Hund lag unter dem Tisch. Hunde mögen Tische.",
  );
  expect([...vocabMarginNumbers(onPage)]).toEqual([
    ["dog", 1],
    ["table", 2],
  ]);
});

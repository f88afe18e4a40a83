import { beforeEach, expect, test } from "vitest";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { dueVocabForRecall, isExact, recallContext } from "./recallItems.ts";
import { recallAnswers, recallRevealed, useRecallStore } from "./useRecallStore.ts";

const store = () => useRecallStore.getState();
const item = (id: string) => ({ id, text: "Morgen", sentence: "Jeden Morgen.", anchor: { x: 0, y: 0, w: 0, h: 0 } });
const answer = (id: string, text: string) => {
  store().openAnswer(item(id));
  store().checkOne(text);
};

beforeEach(() => {
  useRecallStore.setState(useRecallStore.getInitialState());
  store().begin("b1");
});

test("answers wait for the next time until they have been checked", () => {
  answer("a", " morgen ");
  answer("b", "Morgenn");
  expect(Object.values(recallAnswers(store())).map(isExact)).toEqual([true, false]);
  store().done();
  store().begin("b1");
  expect(Object.keys(recallAnswers(store()))).toEqual(["a", "b"]);

  store().check();
  store().done();
  store().begin("b1");
  expect([recallAnswers(store()), recallRevealed(store())]).toEqual([{}, {}]);
});

test("an empty answer takes the last one back and still uncovers the word", () => {
  answer("a", "Abend");
  answer("a", " ");
  expect([recallAnswers(store()), recallRevealed(store())]).toEqual([{}, { a: true }]);
});

test("words take part once they are due, if words take part at all", () => {
  const entries = ["2020-01-01T00:00:00Z", "2999-01-01T00:00:00Z", null].map(
    (nextReviewAt) => ({ nextReviewAt }) as VocabularyEntry,
  );
  expect(dueVocabForRecall(entries, ["circle", "vocab"])).toEqual([entries[0], entries[2]]);
  expect(dueVocabForRecall(entries, ["circle"])).toEqual([]);
});

test("the sentence has a gap as wide as the word", () => {
  expect(recallContext("Er kam\njeden Morgen.", "jeden\nMorgen")).toEqual({ before: "Er kam ", after: ".", gapCh: 12 });
  expect(recallContext("Er kam.", "石头")).toEqual({ before: "", after: "", gapCh: 4 });
});

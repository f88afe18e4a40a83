import { beforeEach, expect, test } from "vitest";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { enrichText } from "#core/text/enrichment/enrichText.ts";
import { buildPage } from "#core/text/pages/pages.ts";
import { dueVocabForRecall, isExact, isRecallMark, recallContext } from "./recallItems.ts";
import { recallAnswers, recallRevealed, useRecallStore } from "./useRecallStore.ts";

const store = () => useRecallStore.getState();
const item = (id: string) => ({
  id,
  text: "Morgen",
  start: 6,
  context: { before: "Jeden ", after: ".", gapCh: 6 },
  anchor: { x: 0, y: 0, w: 0, h: 0 },
});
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
  expect(store()).toMatchObject({ lookId: "b", lookStart: 6 });
  store().lookDone();
  expect(store()).toMatchObject({ lookId: null, lookStart: null });
  expect(Object.values(recallAnswers(store())).map(isExact)).toEqual([true, false]);
  store().done();
  expect(store().bookId).toBeNull();
  store().begin("b1");
  expect(Object.keys(recallAnswers(store()))).toEqual(["a", "b"]);

  store().openAnswer(item("c"));
  store().check();
  expect(store()).toMatchObject({ answering: null, autoLook: true });
  store().look("Morgen", "Morgenn");
  expect(store()).toMatchObject({ looking: { word: "Morgen", mine: "Morgenn" }, autoLook: false });
  // Drawing the page anew begins the same round again.
  store().begin("b1");
  expect(store().checking).toBe(true);
  store().done();
  store().begin("b1");
  expect([recallAnswers(store()), recallRevealed(store())]).toEqual([{}, {}]);
});

test("an empty answer takes the last one back and still uncovers the word", () => {
  answer("a", "Abend");
  answer("a", " ");
  expect([recallAnswers(store()), recallRevealed(store())]).toEqual([{}, { a: true }]);
});

test("each book keeps its own answers, and what was uncovered in it", () => {
  answer("a", "Abend");
  store().toggleReveal("b");
  store().begin("b2");
  expect([recallAnswers(store()), recallRevealed(store())]).toEqual([{}, {}]);
  answer("a", "Morgen");
  store().toggleReveal("a");
  store().begin("b1");
  expect(recallAnswers(store())).toEqual({ a: { mine: "Abend", target: "Morgen" } });
  expect(recallRevealed(store())).toEqual({ a: true, b: true });
});

test("marks are covered if their kind takes part, but never a line that joins words", () => {
  const kinds = ["circle", "underline", "link"] as const;
  expect(kinds.map((kind) => isRecallMark(kind, ["circle", "vocab"]))).toEqual([true, false, false]);
});

test("words take part once they are due, if words take part at all", () => {
  const entries = ["2020-01-01T00:00:00Z", "2999-01-01T00:00:00Z", null].map(
    (nextReviewAt) => ({ nextReviewAt }) as VocabularyEntry,
  );
  expect(dueVocabForRecall(entries, ["circle", "vocab"])).toEqual([entries[0], entries[2]]);
  expect(dueVocabForRecall(entries, ["circle"])).toEqual([]);
});

const TEXT = "Er schlief. Draußen ging Anna in den Wald, in „den“ 石头. Ende.";
const sentences = [...enrichText(TEXT, { stored: [], manual: [] })]
  .flat()
  .map((sentence, sentenceIdx) => ({ ...sentence, sentenceIdx, contentHash: "h", pageNumber: 1 }));
const page = buildPage(1, sentences, 20);
const rangeOf = (text: string, from = 0) => {
  const start = page.displayText.indexOf(text, from);
  return { start, end: start + text.length };
};

test.each([
  ["as wide as the word", rangeOf("石头"), [], "Draußen ging Anna in den Wald, in „den“ ", ".", 4],
  [
    "where the word was covered, not where its letters come first",
    rangeOf("in", 30),
    [],
    "Draußen ging Anna ",
    " den Wald, in „den“ 石头.",
    2,
  ],
  ["alone, where a whole sentence was covered", rangeOf("Er schlief. "), [], "", "", 11],
  [
    "beside those for the others",
    rangeOf("den", 40),
    [rangeOf("石头"), rangeOf("den"), rangeOf("den", 40)],
    "Draußen ging Anna in … Wald, in „",
    "“ ….",
    3,
  ],
  [
    "and others, in whatever order they come",
    rangeOf("石头"),
    [rangeOf("Wald"), rangeOf("Anna")],
    "Draußen ging … in den …, in „den“ ",
    ".",
    4,
  ],
])("the sentence has a gap %s", (_, covered, others, before, after, gapCh) => {
  expect(recallContext(page, covered, others)).toEqual({ before, after, gapCh });
});

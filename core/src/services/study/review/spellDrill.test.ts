import { expect, test } from "vitest";
import { checkDrillAnswer, maskWord, NOTHING_SPELLED, typeDrillAnswer } from "./spellDrill.ts";

test("an answer counts whatever its case and blanks; a wrong one is remembered and may be tried again", () => {
  const answer = (drill: typeof NOTHING_SPELLED, text: string) =>
    checkDrillAnswer(typeDrillAnswer(drill, "w1", text), "w1", "der Tisch");
  const wrong = answer(NOTHING_SPELLED, "tisch");
  expect(wrong).toEqual({ typed: { w1: "" }, correct: new Set(), wrong: new Set(["w1"]) });
  expect(checkDrillAnswer(wrong, "w2", "das Haus").wrong).toEqual(new Set(["w1", "w2"]));
  expect(answer(wrong, " Der tisch ")).toEqual({ typed: { w1: "" }, correct: new Set(["w1"]), wrong: new Set(["w1"]) });
});

test.each([
  ["der Tisch", "der", "tisch", true],
  ["Tisch", "der", "der Tisch", true],
  ["der Tisch", "der", "die Tisch", false],
  ["l’eau", "l'", "eau", true],
])("%s with its article %s beside it, answered with %s: %j", (expected, article, answer, isCorrect) => {
  const drill = checkDrillAnswer(typeDrillAnswer(NOTHING_SPELLED, "w1", answer), "w1", expected, article);
  expect(drill.correct.has("w1")).toBe(isCorrect);
});

test.each([
  ["Tisch", "T····"],
  ["a", "a·"],
  ["𠮷野家", "𠮷··"],
])("%s is masked as %s", (word, masked) => {
  expect(maskWord(word)).toBe(masked);
});

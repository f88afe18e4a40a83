import { expect, test } from "vitest";
import { sentenceOfPassage } from "./sentenceOfPassage.ts";

const texts = ["Es war Nacht.\nDer Mond\nschien hell. Niemand schlief.", "Dann kam der Tag."];

test.each([
  ["Mond  schien", "Der Mond schien hell."],
  ["kam der", "Dann kam der Tag."],
  ["hell. Niemand", "hell. Niemand"],
])("the passage %j lies in %j", (selection, sentence) => {
  expect(sentenceOfPassage(selection, texts)).toBe(sentence);
});

import { expect, test } from "vitest";
import { sentenceContaining } from "./sentenceContaining.ts";
import { sentenceOfPassage } from "./sentenceOfPassage.ts";

const texts = ["Es war Nacht.\nDer Mond\nschien hell. Niemand schlief.", "Dann kam der Tag. Wie geht’s?"];

test.each([
  ["Mond  schien", "Der Mond schien hell."],
  ["kam der", "Dann kam der Tag."],
  ["hell. Niemand", "hell. Niemand"],
  ["geht's", "Wie geht’s?"],
])("the passage %j lies in %j", (selection, sentence) => {
  expect(sentenceOfPassage(selection, texts)).toBe(sentence);
});

test("the sentence of a word is found whether or not it begins with a capital there", () => {
  expect(sentenceContaining("Es war Nacht. Hell schien der Mond. Niemand schlief.", "hell")).toBe(
    "Hell schien der Mond.",
  );
});

test("the context of a word in a very long sentence is what stands around it, in whole words", () => {
  const sentence = Array.from({ length: 300 }, (_, at) => `wort${at}`).join(" ");
  for (const word of ["wort0", "wort200", "wort299"]) {
    const context = sentenceContaining(sentence, word) ?? "";
    expect(context.length).toBeLessThanOrEqual(500);
    expect(context.length).toBeGreaterThan(450);
    expect(` ${sentence} `).toContain(` ${context} `);
    expect(context.split(" ")).toContain(word);
  }
});

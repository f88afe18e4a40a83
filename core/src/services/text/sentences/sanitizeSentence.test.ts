import { expect, test } from "vitest";
import { sanitizeSentence, splitSentences } from "./sanitizeSentence.ts";

test.each([
  ["“Hello” — he said…", '"Hello" - he said...', [...Array(18).keys(), 17, 17]],
  ["cafe\u0301 x", "caf\u00e9 x", [0, 1, 2, 3, 5, 6]],
  ["a \uFB01n", "a fin", [0, 1, 2, 2, 3]],
  ["a&amp;b", "a&b", [0, 1, 6]],
  ["a&#x41;b", "aAb", [0, 1, 7]],
  ["Q&amp A", "Q& A", [0, 1, 5, 6]],
  ["a&nosuch;b", "a&nosuch;b", [...Array(10).keys()]],
  ["co\u00ADop", "coop", [0, 1, 3, 4]],
  ["\u00A0a\u00A0b\u00A0", "\u00A0a b\u00A0", [0, 1, 2, 3, 4]],
  ["x👍🏽y", "x👍🏽y", [0, 1, 1, 3, 3, 5]],
  ["\uFEFF你好，世界。\r\n", "你好，世界。\r\n", [1, 2, 3, 4, 5, 6, 7, 8]],
  ["╤юль, мо╖ лѣта ╕", "Іюль, мої лѣта ╕", [...Array(16).keys()]],
  ["\u0093Oh\u0094 \u0096 no", '"Oh" - no', [...Array(9).keys()]],
  ["‚Ja‘, „nein“", "'Ja', \"nein\"", [...Array(12).keys()]],
  ["plain text\n", "plain text\n", [...Array(11).keys()]],
])("%j is shown as %j", (raw, displayText, displayToRaw) => {
  const shown = sanitizeSentence(raw);
  expect({ ...shown, displayToRaw: Array.from(shown.displayToRaw) }).toEqual({ displayText, displayToRaw });
});

test("a sentence of any length leads back to the book, unit for unit", () => {
  for (const length of [3, 5000, 40]) {
    expect(Array.from(sanitizeSentence("a".repeat(length)).displayToRaw)).toEqual([...Array(length).keys()]);
  }
});

test.each([
  ["One.\nTwo.", ["One.\n", "Two."]],
  ["One.\n\nTwo.", ["One.", "", "Two."]],
  ["One.\n\n\n\nTwo.\n", ["One.", "", "", "", "Two.\n"]],
  ["One.\r\n\r\nTwo.", ["One.\r\n", "\r\n", "Two."]],
  ["\nOne.", ["\n", "One."]],
])("line breaks of %j", (raw, displayTexts) => {
  expect(splitSentences(raw).map((sentence) => sentence.displayText)).toEqual(displayTexts);
});

test.each([" ", "\u0301", "\u2060"])(
  "of %j without end only some are shown, and what follows leads back to the book",
  (sign) => {
    const text = `a${sign.repeat(30_000)}b.`;
    const sentences = splitSentences(text);
    expect(sentences.map(({ displayText }) => displayText).join("").length).toBeLessThan(200);
    const { rawText, displayText, displayToRaw } = sentences.at(-1)!;
    expect(displayToRaw).toHaveLength(displayText.length);
    expect(rawText.charAt(displayToRaw[displayText.indexOf("b")]!)).toBe("b");
  },
);

import { expect, test } from "vitest";
import { composeFontStack, findFont, setFontLookup } from "#core/base/registry/fontLookup.ts";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
import { hasCjkCharacter, limitCjkFamilies } from "./cjkFamilies.ts";

test.each([
  ["Ein Wort – “noch eins”…", false],
  ["Слово", false],
  ["वह घर गया।", false],
  ["บ้าน", false],
  ["the word 山", true],
  ["ひらがな", true],
  ["집에 갔다.", true],
  ["𠮷", true],
  ["😀", false],
])("%s", (text, expected) => {
  expect(hasCjkCharacter(text)).toBe(expected);
});

test("a font stack keeps its first families for Chinese, Japanese and Korean", () => {
  setFontLookup(desktopFontLookup);
  const stack = composeFontStack(findFont("noto-serif-jp"));
  expect(limitCjkFamilies(stack, 1)).toBe('"Noto Serif JP Variable", Georgia, "Times New Roman", serif');
  expect(limitCjkFamilies(stack, 0)).toBe('Georgia, "Times New Roman", serif');
});

/*
 * Checks which scripts count as Chinese, Japanese or Korean, and that only their families drop out
 * of a composed font stack.
 */
import { expect, test } from "vitest";
import { composeFontStack, findFont, setFontLookup } from "#core/base/registry/fontLookup.ts";
import { desktopFontLookup } from "#src/adapters/desktopFontLookup.ts";
import { hasCjkCharacter, withoutCjkFamilies } from "./cjkFamilies.ts";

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
  // 𠮷 and 😀 both take two units, but only the first half of 𠮷 lies in the range for rare
  // ideographs.
  expect(hasCjkCharacter(text)).toBe(expected);
});

test("a font stack does without its families for Chinese, Japanese and Korean", () => {
  setFontLookup(desktopFontLookup);
  const stack = composeFontStack(findFont("eb-garamond"));
  expect(withoutCjkFamilies(stack)).toBe('"EB Garamond", Georgia, "Times New Roman", serif');
});

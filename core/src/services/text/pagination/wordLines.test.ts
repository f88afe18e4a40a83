import { expect, test, vi } from "vitest";
import { layOutParagraph } from "./layOutParagraph.ts";
import { withScriptBorders } from "./scriptBorders.ts";
import { wordLines } from "./wordLines.ts";

const LINE = 10;

/** Each character is as wide as a blank. Other texts are broken anywhere. */
function breaker() {
  const widthOf = vi.fn((text: string) => text.length);
  const cut = (word: string) => word.split(/(?<=-)/);
  return { widthOf, breakLines: wordLines({ widthOf, cut }, () => (start, width) => start + width) };
}

function linesOf(text: string): string[] {
  const nextLine = breaker().breakLines(text);
  const lines: string[] = [];
  for (let start = 0; start < text.length; ) {
    const end = nextLine(start, LINE);
    lines.push(text.slice(start, end));
    start = end;
  }
  return lines;
}

test.each([
  ["a blank at the end takes no room", "one two to three four", ["one two to ", "three four"]],
  ["a line feed ends a line", "one\ntwo three", ["one\n", "two three"]],
  ["a line may end within a word", "a two-to-three-four", ["a two-to-", "three-four"]],
  ["also within its first word", "two-to-three-four", ["two-to-", "three-four"]],
  ["words with marks stay whole", "“Don't go!” (he) said…", ["“Don't ", "go!” (he) ", "said…"]],
  ["a word wider than a line is broken anywhere", "a donaudampfschiff b", ["a ", "donaudampf", "schiff b"]],
  ["a text without blanks is broken by others", "ฝน ตกและชาวประมงแก่", ["ฝน ตกและชา", "วประมงแก่"]],
])("%s", (_name, text, lines) => {
  expect(linesOf(text)).toEqual(lines);
});

test("each different word is measured once", () => {
  const { widthOf, breakLines } = breaker();
  for (const text of ["to be or not to be", "or not"]) breakLines(text)(0, 100);
  expect(widthOf.mock.calls.flat()).toEqual([" ", "to", "be", "or", "not"]);
});

test.each(["so ‘A’ b|", "да so ‘A’ б|", "да ‘A’ |б"])(
  "a mark is kerned with letters of its own script: %s",
  (lines) => {
    const widthOf = (word: string) => word.length - (word.includes("‘A") ? 1 : 0);
    const breakWords = wordLines({ widthOf, cut: (word) => [word] }, () => () => 0);
    const text = lines.replace("|", "");
    expect(withScriptBorders(breakWords, widthOf)(text)(0, text.length - 1)).toBe(lines.indexOf("|"));
  },
);

test("a paragraph tells for each sentence that fits how many lines there are up to its end", () => {
  const layOut = layOutParagraph(
    { maxWidth: LINE, indent: 2 },
    breaker().breakLines,
  )(["One \u200Ctwo.\n", "A. ", "B \u200Cc d e f. ", "G."]);
  // The last line goes on further in, where there is no room for "G."
  expect(layOut(0, [2], 9)).toEqual([1, 2, 3, 4]);
  expect(layOut(0, [2], 2)).toEqual([1, 2]);
  expect(layOut(2, [], 9)).toEqual([1, 2]);
  // The space after a paragraph may reach below the page.
  expect(layOut(0, [2], -1)).toEqual([]);
  // Of two blanks between sentences, the page draws one.
  expect(
    layOutParagraph({ maxWidth: LINE, indent: 0 }, breaker().breakLines)(["abcd. ", "\u200Cefgh"])(0, [], 9),
  ).toEqual([1, 1]);
  expect(
    layOutParagraph({ maxWidth: LINE, indent: 0 }, () => () => undefined)(["Uncertain."])(0, [], 9),
  ).toBeUndefined();
});

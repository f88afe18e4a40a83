import { expect, test } from "vitest";
import { findInsets, type Inset } from "./insets.ts";
import { measuredText } from "./measuredText.ts";
import { squareLines } from "./squareLines.ts";

const EM = 20;
/** Of each letter, mark and blank of Latin words. */
const LETTER_PX = 11.1;

/** As Chromium draws them in Noto Serif JP: width, and for each break its place, the line's end and the next one's start. */
const DRAWN: Record<string, [width: number, ...breaks: [number, number, number][]]> = {
  "「一": [40],
  "一。」一": [80, [3, 50, 60]],
  "一。「一": [70, [2, 40, 30]],
  "一、」「一": [90, [3, 60, 50]],
  "一？」": [60, [3, 50, 60]],
  "一」「一": [70, [2, 40, 30]],
  "一」一": [60, [2, 30, 40]],
  "一、一": [60, [2, 40, 40]],
  "一「一": [60, [1, 20, 20]],
  "一「」、、。「『一": [140, [1, 20, 20], [6, 100, 90]],
  "一』」一": [70, [3, 40, 50]],
  "一……一": [80, [3, 60, 60]],
  "一――一": [80, [1, 20, 20], [3, 60, 60]],
  "一！　一": [80, [3, 40, 60]],
  "一「x」一": [EM * 4 + 11.09, [1, EM, EM], [4, EM * 2.5 + 11.09, EM * 3 + 11.09]],
  一100一: [93.375, [1, 20, 20], [4, 73.375, 73.375]],
};

const insets = new Map(
  Object.entries(DRAWN).map(([text, [width, ...breaks]]): [string, Inset] => [
    text,
    {
      width,
      breaks: breaks.map(([at, lineEnd, lineStart]) => ({ at, lineEnd, lineStart })),
      blur: Number.isInteger(width) ? 0 : 1 / 32,
    },
  ]),
);

function linesOf(text: string, width: number): string {
  const nextLine = squareLines(EM, insets, (word) => word.length * LETTER_PX)(text);
  const lines: string[] = [];
  for (let start = 0; start < text.length; ) {
    const end = nextLine(start, width);
    if (end === undefined) return [...lines, "?"].join("|");
    lines.push(text.slice(start, end));
    start = end;
  }
  return lines.join("|");
}

test.each([
  "「そうか。」と一っ|た。「いや、」「え？」",
  "あいうえおかきくけ」|「さ",
  "あいうえおかきくけ」|さ",
  "あいうえおかきくけ|こ、さ",
  "あいうえおかきくけ|「さ",
  "あいう「」、、。「『さ|し』」す",
  "あいうえお……かきく|け――こ",
  "あいうえおかきくけ！　|こ",
  "あい\n|う、え",
  "あいうTokyoえおかき|く",
  "あ Tokyo Osaka い|う",
  "あい「Tokyo」うえお|か",
])("%s", (lines) => {
  expect(linesOf(lines.replaceAll("|", ""), EM * 10 + 2)).toBe(lines);
});

test.each([
  ["a line that fits to a hair", "あいう100えおか", EM * 6 + 53.37],
  ["an inset that nobody has drawn", "あいう〒え", EM * 10],
  ["what is wider than a line", "あTokyo", EM * 2],
])("%s is uncertain", (_name, text, width) => {
  expect(linesOf(text, width)).toMatch(/\?$/);
});

test.each([
  ["「そうか。」と一った。", ["「一", "一。」一", "一。"], []],
  ["一\n、い", ["、一"], []],
  ["2024年、A4！　次", ["2024", "一、x0！　一"], ["A4"]],
  ["彼は「Hello, world.」と", ["一「x,", "x.」一"], ["Hello,", "world."]],
  ["Tokyo Osaka です", ["x", "x"], ["Tokyo", "Osaka"]],
  ["あ Node.js 18.2 い", ["x 0"], ["Node.js", "18.2"]],
  // Drawn with what is beside them.
  ["foo-bar と", ["foo-bar"], []],
  ["（Wa） “Yes” の", ["（x） “Yes” 一"], ["Wa"]],
])("between its characters %j has marks to be learned, and words to be measured", (written, insets, words) => {
  const text = measuredText(written);
  const found = [...findInsets(text)];
  expect(found.map(({ inset }) => inset)).toEqual(insets);
  expect(found.flatMap((inset) => inset.words.map(({ word }) => word))).toEqual(words);
  for (const { start, end, inset, words: own } of found) {
    const whole = own.reduceRight((marks, { word, standIn, end: at }) => {
      return marks.slice(0, at - standIn.length) + word + marks.slice(at);
    }, inset);
    expect(whole).toHaveLength(end - start);
  }
});

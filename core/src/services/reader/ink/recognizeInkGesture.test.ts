import { expect, test } from "vitest";
import type { WordRect } from "#core/text/pages/pageGeometry.ts";
import { recognizeInkGesture } from "./recognizeInkGesture.ts";
import type { InkPoint } from "./strokes.ts";

const LINE = 30;

/** Four lines of three words, each 60 by 20 with 10 between them; word 0 is at 0 to 5, word 1 at 10 to 15. */
const words: WordRect[] = Array.from({ length: 12 }, (_, at) => {
  const l = (at % 3) * 70;
  const t = Math.floor(at / 3) * LINE;
  return { l, r: l + 60, t, b: t + 20, s: at * 10, e: at * 10 + 5 };
});

const line = (...points: [number, number][]): InkPoint[] => points.map(([x, y]) => ({ x, y }));
const loop = (x: number, y: number, rx: number, ry: number) =>
  Array.from({ length: 17 }, (_, at) => {
    const angle = (at * Math.PI) / 8;
    return { x: x + rx * Math.cos(angle), y: y + ry * Math.sin(angle) };
  });
const gesture = (kind: string, first: number, last = first) => ({
  kind,
  start: first * 10,
  end: last * 10 + 5,
  start2: null,
  end2: null,
});

test.each([
  ["a flat stroke under two words", line([0, 22], [130, 24]), gesture("underline", 0, 1)],
  ["one that hardly reaches the second word", line([0, 22], [86, 24]), gesture("underline", 0)],
  ["a loop around a word", loop(100, 10, 38, 16), gesture("circle", 1)],
  ["a small loop beside the middle of a word", loop(118, 12, 13, 9), gesture("circle", 1)],
  ["a loop as narrow as a letter", loop(30, 10, 8, 16), null],
  ["a small loop between two words", loop(137, 12, 31, 9), gesture("circle", 2)],
  ["a small loop that hardly touches a word", loop(205, 12, 13, 9), null],
  ["a small loop below the last line", loop(30, 136, 13, 9), null],
  ["a loop around a word that reaches into the next line", loop(100, 20, 38, 25), gesture("circle", 1)],
  ["a loop over two lines", loop(100, 25, 70, 30), gesture("circle", 1, 4)],
  ["a loop over three lines", loop(100, 40, 60, 45), gesture("circle", 1, 7)],
  ["a stroke to a word further down", line([30, 10], [100, 100]), { ...gesture("link", 0), start2: 100, end2: 105 }],
  [
    "one that begins below a word and ends beside one",
    line([130, 22], [-9, 100]),
    { ...gesture("link", 1), start2: 90, end2: 95 },
  ],
  ["one that leads from a word to no other", line([30, 100], [30, 170]), null],
  ["a steep one that stays on a word", line([0, 0], [8, 18]), null],
  ["a single point", line([30, 10]), null],
])("%s", (_name, points, expected) => {
  expect(recognizeInkGesture(points, "pen", words, LINE)).toEqual(expected);
});

test("the highlighter highlights, whatever it draws", () => {
  expect(recognizeInkGesture(loop(30, 10, 30, 10), "highlighter", words, LINE)).toEqual(gesture("highlight", 0));
  expect(recognizeInkGesture(line([0, 2], [60, 2]), "highlighter", words, LINE)).toEqual(gesture("highlight", 0));
  expect(recognizeInkGesture(line([0, 10], [130, 10]), "highlighter", [], LINE)).toBeNull();
});

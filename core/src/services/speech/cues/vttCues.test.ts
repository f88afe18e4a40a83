import { expect, test } from "vitest";
import { cueAtOrBeforeRawOffset, cueIndexAt, parseVttCues, parseVttTimestamp } from "./vttCues.ts";

const CUES = parseVttCues(
  "WEBVTT\n\nr12\n00:00:01.000 --> 00:00:02.500\nHello\n \n00:00:03.000 --> 00:00:04.000\nno id\n\nr20\n00:00:05.000 --> 00:00:06.000\n\nr30\n00:00:07.000 --> 00:00:08.000\nwide\nworld\n",
);

test("each cue has a word, its time and its place", () => {
  expect(CUES).toEqual([
    { text: "Hello", start: 1, end: 2.5, rawStart: 12 },
    { text: "no id", start: 3, end: 4, rawStart: -1 },
    { text: "wide world", start: 7, end: 8, rawStart: 30 },
  ]);
  expect([0.9, 1, 2.9, 3, 99].map((seconds) => cueIndexAt(CUES, seconds))).toEqual([-1, 0, 0, 1, 2]);
  expect([11, 12, 29, 30].map((offset) => cueAtOrBeforeRawOffset(CUES, offset)?.text)).toEqual([
    undefined,
    "Hello",
    "Hello",
    "wide world",
  ]);
  expect(parseVttCues("WEBVTT\n\n\n")).toEqual([]);
});

test.each([
  ["00:01:02.5", 62.5],
  [" 01:02.345 ", 62.345],
  ["1:00:00.12345", 3600.123],
  ["now", 0],
])("%j is %f s", (text, seconds) => {
  expect(parseVttTimestamp(text)).toBe(seconds);
});

/*
 * Checks how words are laid over audio that is drawn as a string of loud and silent windows. A
 * row's bounds serve twice, since each word has to end exactly where the next one starts.
 */
import { expect, test } from "vitest";
import { buildWordCues } from "./wordCues.ts";

/** Samples per second. A window is then 20 samples, 0.02 seconds, long. */
const RATE = 1000;

/** Audio made from a text in which "#" is a window with sound and "." a silent one. */
function audio(windows: string): Uint8Array {
  // The speech threshold is about 393, so a window full of 9000 is heard and one full of 90 isn't.
  return new Uint8Array(
    Int16Array.from([...windows].flatMap((window) => Array(20).fill(window === "#" ? 9000 : 90))).buffer,
  );
}

// In the first row the weights are 2 and 3. The second word starts after 2/5 of the 10 heard
// windows, at window 4, so at 0.08 seconds.
test.each([
  ["by length in letters", "a bc", "##########", [0, 0.08, 0.2]],
  ["from the first sound to the last", "a bc", "...##########..", [0.06, 0.14, 0.26]],
  ["with pauses inside that move no word on", "a bc", "####....######", [0, 0.08, 0.28]],
  ["a mark alone for a moment", "ab – ab", "#######", [0, 0.06, 0.08, 0.14]],
  ["evenly when nothing is heard", "a b cdef g", ".".repeat(100), [0, 0.5, 1, 1.5, 2]],
  ["evenly when next to nothing is heard", "a bcdef", ".#..", [0, 0.04, 0.08]],
  ["no word", "", "####", []],
])("time is shared out %s", (_how, words, windows, bounds) => {
  const cues = buildWordCues(words.split(" ").filter(Boolean), audio(windows), RATE);
  expect(cues.map(({ text }) => text).join(" ")).toBe(words);
  const rounded = (seconds: number) => Number(seconds.toFixed(6));
  expect(cues.map(({ tStart }) => rounded(tStart))).toEqual(bounds.slice(0, -1));
  expect(cues.map(({ tEnd }) => rounded(tEnd))).toEqual(bounds.slice(1));
});

test("audio that begins anywhere in a larger buffer is read", () => {
  // The extra byte puts the samples at an odd offset, where no Int16Array could be laid over them.
  const bytes = new Uint8Array([0, ...audio("..##")]);
  expect(buildWordCues(["a"], bytes.subarray(1), RATE)[0]?.tStart).toBe(0.04);
});

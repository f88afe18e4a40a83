/*
 * Pins the size of the cover title for short, long, CJK and empty names, at full and reduced
 * scale.
 */
import { expect, test } from "vitest";
import { noteVolumeTitleSize } from "./noteVolumeTitleSize.ts";

// "Deutsch" has 7 letters: 348.75 / (7 × 0.664) rounds down to 75. Short and empty names stop at
// the width's limit, 87.
test.each([
  ["Deutsch", 1, 75],
  ["日本語", 1, 87],
  ["日本語と中国語", 1, 46],
  ["Nederlandsch", 1, 43],
  ["Nederlands", 0.56, 29],
  ["", 1, 87],
])('"%s" at scale %d is set in %i px', (name, scale, size) => {
  expect(noteVolumeTitleSize(name, scale)).toBe(size);
});

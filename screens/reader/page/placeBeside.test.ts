/*
 * Runs placeBeside on boxes in a container of 600 by 300 and compares only the corner, since
 * toMatchObject leaves the returned side unchecked.
 */
import { expect, test } from "vitest";
import { placeBeside } from "./useAnchoredPlacement.ts";

const bar = { width: 200, height: 40 };
const card = { width: 200, height: 160 };
const container = { width: 600, height: 300 };
const line = { w: 60, h: 20 };

// In the first row the middle of the box is (300, 150), so the top is 150 - 18 - 40 = 92. A box
// 120 high widens the gap to 18 + 60 - 13 = 65, hence 55.
test.each([
  ["above", 270, 140, line, bar, "as wished", 200, 92],
  ["below", 270, 140, line, bar, "as wished", 200, 168],
  ["above", 270, 50, line, bar, "no room above", 200, 78],
  ["below", 270, 240, line, bar, "no room below", 200, 192],
  ["above", 0, 140, line, bar, "at the left edge", 12, 92],
  ["above", 540, 140, line, bar, "at the right edge", 388, 92],
  ["above", 100, 100, { w: 400, h: 120 }, bar, "clear of several lines", 200, 55],
  ["below", 100, 140, line, card, "too tall: to the right", 178, 70],
  ["below", 400, 140, line, card, "too tall, at the right edge: to the left", 182, 70],
  ["below", 100, 140, { w: 400, h: 20 }, card, "too tall for a long word: at the top", 200, 12],
  ["left", 400, 140, line, bar, "as before, with room above by now", 182, 130],
] as const)("%s (%i, %i), %o, %o, %s", (side, x, y, size, element, _case, left, top) => {
  expect(placeBeside({ x, y, ...size }, element, container, side)).toMatchObject({ x: left, y: top });
});

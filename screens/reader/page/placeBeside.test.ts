import { expect, test } from "vitest";
import { placeBeside } from "./useAnchoredPlacement.ts";

const card = { width: 200, height: 40 };
const container = { width: 600, height: 300 };

test.each([
  ["above", 300, 150, "as wished", 200, 92],
  ["below", 300, 150, "as wished", 200, 168],
  ["above", 300, 60, "no room above", 200, 78],
  ["below", 300, 250, "no room below", 200, 192],
  ["above", 10, 150, "at the left edge", 12, 92],
  ["above", 590, 150, "at the right edge", 388, 92],
] as const)("%s (%i, %i), %s", (side, x, y, _case, left, top) => {
  expect(placeBeside({ x, y }, card, container, side)).toEqual({ x: left, y: top });
});

test("with no room on either side it stands at the top", () => {
  for (const side of ["above", "below"] as const) {
    expect(placeBeside({ x: 300, y: 40 }, card, { width: 600, height: 80 }, side).y).toBe(12);
  }
});

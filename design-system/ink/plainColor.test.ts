/*
 * Ties sample shades to their plain names, among them a dark orange, #6b4423, that must come out
 * as brown.
 */
import { expect, test } from "vitest";
import { plainColor } from "./plainColor.ts";

test.each([
  ["#302c28", "black"],
  ["#c0392b", "red"],
  ["#002fa7", "blue"],
  ["#14263d", "blue"],
  ["#e8c547", "yellow"],
  ["#6b4423", "brown"],
  ["#faf9f6", "white"],
  ["#888888", "grey"],
  ["#c98a9a", "pink"],
])("%s is called %s", (color, name) => {
  expect(plainColor(color)).toBe(name);
});

/*
 * Checks the conversion between hex and HSV in both directions.
 */
import { expect, test } from "vitest";
import { hexToHsv, hsvToHex } from "./hsv.ts";

test.each(["#c0392b", "#002fa7", "#7f8f99", "#ffffff", "#000000"])("%s stays itself", (hex) => {
  expect(hsvToHex(hexToHsv(hex))).toBe(hex);
});

test("a text that is no colour counts as black", () => {
  expect(hexToHsv("#FFF")).toEqual({ h: 0, s: 0, v: 0 });
  expect(hsvToHex({ h: 120, s: 1, v: 1 })).toBe("#00ff00");
  expect(hexToHsv("#00FF00")).toEqual({ h: 120, s: 1, v: 1 });
});

test("the hue of a pink lies beyond all others, not before them", () => {
  // Red is highest and blue above green, so the raw hue is about -30 and must wrap to 330.
  expect(hexToHsv("#ff0080").h).toBeCloseTo(330, 0);
});

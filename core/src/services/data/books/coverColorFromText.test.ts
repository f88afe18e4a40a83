import { expect, test } from "vitest";
import { COVER_COLORS, coverColorFromText } from "./coverColorFromText.ts";

test.each([
  ["Rot, blue, rot, BLUE", COVER_COLORS.red],
  ["Der graue Fuchs und das graue Haus, rot", COVER_COLORS.grey],
  ["Die Rotation der Erde", null],
  ["Brot, Schrot und Kompott", null],
  ["그는 빨간색 차를 샀다", COVER_COLORS.red],
  ["", null],
])("%s", (text, color) => {
  expect(coverColorFromText(text)).toBe(color);
});

import { expect, test } from "vitest";
import { joinPdfPages } from "./joinPdfPages.ts";
import { pdfLines } from "./pdfLines.ts";

const item = (str: string, x: number, y: number, dir: string, width: number, height: number) => ({
  str,
  dir,
  width,
  height,
  transform: [12, 0, 0, 12, x, y],
  fontName: "f",
  hasEOL: true,
});
const COLUMNS = ["吾輩は猫である︒名前は", "まだ無い︒", "どこで生れたかとんと見", "当がつかぬ︒何でも薄暗"];

test.each([
  ["columns", COLUMNS.map((column, at) => item(column, 500 - at * 18, 700, "ttb", 12, column.length * 12))],
  [
    "characters below one another",
    COLUMNS.flatMap((column, at) =>
      [...column].map((character, row) => item(character, 500 - at * 18, 700 - row * 12, "ltr", 12, 12)),
    ),
  ],
])("vertical text that was set as %s is read downwards, from right to left", (_name, items) => {
  expect(joinPdfPages([pdfLines({ items, styles: {}, lang: null })]).text).toBe(
    "吾輩は猫である。名前はまだ無い。\n\nどこで生れたかとんと見当がつかぬ。何でも薄暗",
  );
});

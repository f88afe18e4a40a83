import { expect, test } from "vitest";
import { findInitial } from "./initials.ts";

/** Black on white, each character a pixel. */
function picture(...rows: string[]): ImageData {
  const pixels = [...rows.join("")].map((pixel) => (pixel === "#" ? 20 : 240));
  return {
    data: Uint8ClampedArray.from(pixels.flatMap((pixel) => [pixel, pixel, pixel, 255])),
    width: rows[0]!.length,
    height: rows.length,
  } as ImageData;
}

test("an initial is found with its quotation mark and the letter after it, not the sheet's edge and specks", () => {
  const found = findInitial(
    picture(
      "#.....................",
      "#...##...####.........",
      "#...##..##............",
      "#.......#........##...",
      "#.......#........##...",
      "#.......#.............",
      "#.......#.............",
      "#.......#........##...",
      "#.......##.......##...",
      "#..#.....####.........",
      "#.....................",
    ),
  );
  expect(found).toEqual({ left: 4, top: 1, right: 13, bottom: 10, next: 17, paper: "rgb(240 240 240)" });
});

test("there is none on empty paper", () => {
  expect(findInitial(picture("....", "....", "....", "...."))).toBeUndefined();
});

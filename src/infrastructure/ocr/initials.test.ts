import { afterEach, expect, test, vi } from "vitest";
import { findInitial, shrinkInitials } from "./initials.ts";
import type { StraightBox } from "./straightPages.ts";
import { PixelCanvas } from "./testing/PixelCanvas.ts";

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

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["a letter beside two lines", 1, 40, true],
  ["one that begins below the line", 9, 40, false],
  ["one above which the first line is indented", 1, 46, false],
])("%s is drawn anew in front of the first: %s", (_what, top, x, isInitial) => {
  // Lines are eight pixels high; the third one shows where the column begins.
  const [first, second, third] = [line(x, 4), line(40, 16), line(20, 28)];
  const rows = Array.from({ length: 32 }, (_, y) =>
    y >= top && y < top + 20 ? `.......###${".".repeat(40)}` : ".".repeat(50),
  );
  class Page {
    getContext = () => ({ drawImage() {}, fillRect() {}, getImageData: () => picture(...rows) });
  }
  vi.stubGlobal("OffscreenCanvas", Page);
  const [begins] = shrinkInitials(new OffscreenCanvas(1, 1), [first, second, third]);
  expect(begins!.x < first.x).toBe(isInitial);
});

test("the large first letter of a chapter is drawn small in front of its line, and nothing of it is left", () => {
  vi.stubGlobal("OffscreenCanvas", PixelCanvas);
  const canvas = new PixelCanvas(300, 120);
  canvas.greys.fill(240);
  const context = canvas.getContext();
  context.fillStyle = "rgb(20 20 20)";
  const boxes: [x: number, y: number, width: number, height: number][] = [
    [70, 10, 200, 20],
    [70, 35, 200, 20],
    [20, 60, 250, 20],
  ];
  context.fillRect(20, 10, 40, 45);
  for (const box of boxes) context.fillRect(...box);
  const straight = (x: number, y: number, width: number, height: number) => {
    const region = { x: x + width / 2, y: y + height / 2, width, height };
    return { x, y, width, height, slope: 0, region };
  };
  // The model takes the letter for a line, too.
  const page = [straight(22, 14, 40, 30), ...boxes.map((box) => straight(...box))];
  const lines = shrinkInitials(canvas as never, page);
  expect(lines.map(({ x, y, width, region }) => [x, y, width, region.x, region.y].map(Math.round))).toEqual([
    [55, 10, 215, 163, 20],
    [70, 35, 200, 170, 45],
    [20, 60, 250, 145, 70],
  ]);
  const inkAlong = (row: number) => {
    const greys = [...canvas.greys.subarray(row * canvas.width, (row + 1) * canvas.width)];
    return [greys.findIndex((grey) => grey < 100), greys.filter((grey) => grey < 100).length];
  };
  expect([15, 23, 45].map(inkAlong)).toEqual([
    [55, 213],
    [55, 213],
    [70, 200],
  ]);
});

/** A line that lies straight. */
function line(x: number, y: number): StraightBox {
  const box = { x, y, width: 100, height: 8 };
  return { ...box, slope: 0, region: { ...box, x: x + 50, y: y + 4 } };
}

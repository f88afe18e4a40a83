import { expect, test } from "vitest";
import { isDrawable } from "./isDrawable.ts";

const bytesOf = (latin1: string) => Uint8Array.from(latin1, (character) => character.charCodeAt(0));
const big = (value: number, length: number) =>
  String.fromCharCode(...Array.from({ length }, (_, at) => Math.floor(value / 256 ** (length - 1 - at)) % 256));
const little = (value: number, length: number) => [...big(value, length)].reverse().join("");

const webp = (kind: string, sides: string) => `RIFF\0\0\0\0WEBPVP8${kind}\0\0\0\0${sides}`;
const gif = (width: number, height: number, frame: number) =>
  `GIF89a${little(width, 2)}${little(height, 2)}\x80\0\0${"\xff".repeat(6)}\x21\xff\x0bNETSCAPE2.0\x03\x01\0\0\0\x2c\0\0\0\0${little(frame, 2)}${little(frame, 2)}\0`;
const jpeg = (width: number, height: number, scans = 10) =>
  `\xff\xd8\xff\xe1\0\x08\xff\xc0\0\0\0\0\xff\xff\xc4\0\x04\0\0\xff\xc2\0\x11\x08${big(height, 2)}${big(width, 2)}${"\xff\xda\0\x02ab\xff\0".repeat(scans)}`;

/** Each kind, by how its header tells a size. */
const KINDS: Record<string, (width: number, height: number) => string> = {
  PNG: (width, height) => `\x89PNG\r\n\x1a\n\0\0\0\rIHDR${big(width, 4)}${big(height, 4)}`,
  GIF: (width, height) => gif(width, height, 5),
  JPEG: jpeg,
  "simple WebP": (width, height) => webp(" ", `\0\0\0\x9d\x01\x2a${little(width, 2)}${little(height, 2)}`),
  "lossless WebP": (width, height) => webp("L", `\x2f${little(width - 1 + (height - 1) * 2 ** 14, 4)}`),
  "extended WebP": (width, height) => webp("X", `\0\0\0\0${little(width - 1, 3)}${little(height - 1, 3)}`),
};

test.each(Object.entries(KINDS))("a %s is drawn up to fifty million points", (_kind, picture) => {
  const sizes = [
    [600, 900],
    [10_000, 5000],
    [10_000, 5001],
    [16_000, 16_000],
  ] as const;
  expect(sizes.map(([width, height]) => isDrawable(bytesOf(picture(width, height))))).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

test.each([
  ["an SVG, which may take for ever", '<svg xmlns="http://www.w3.org/2000/svg"/>'],
  ["a GIF whose first frame is larger than it says", gif(5, 5, 23_000)],
  ["a GIF without a frame", gif(5, 5, 5).slice(0, 30)],
  ["a JPEG of thousands of scans", jpeg(7000, 7000, 3000)],
  ["a JPEG without a size", jpeg(5, 5).slice(0, 20)],
  ["a page", "<html>Not found</html>"],
  ["nothing", ""],
])("%s isn't drawn", (_what, picture) => {
  expect(isDrawable(bytesOf(picture))).toBe(false);
});

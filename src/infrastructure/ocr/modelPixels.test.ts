import { afterEach, expect, test, vi } from "vitest";
import { linePixels, pagePixels } from "./modelPixels.ts";

/** The greys of the picture's pixels, which are repeated over and over. */
let greys: number[];

class FakeCanvas {
  readonly width: number;
  readonly height: number;
  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
  }
  getContext = () => ({
    drawImage() {},
    getImageData: (_x: number, _y: number, width: number, height: number) => ({
      width,
      height,
      data: Uint8ClampedArray.from(
        { length: 4 * width * height },
        (_, at) => greys[Math.floor(at / 4) % greys.length]!,
      ),
    }),
  });
}

afterEach(() => vi.unstubAllGlobals());

const rounded = (pixels: Float32Array) => [...new Set(Array.from(pixels, (pixel) => Math.round(pixel * 100) / 100))];

test.each([
  ["a grey scan is read as black on white", [200, 80, 200, 200], [1, -1]],
  [
    "what is brighter or darker than both counts as them",
    [10, 230, ...Array(5).fill(80), ...Array(93).fill(200)],
    [1, -1],
  ],
  [
    "of a few letters, and many that show through from the other side, the few are black",
    [80, ...Array(20).fill(170), ...Array(129).fill(200)],
    [1, -1, 0.5],
  ],
  ["blank paper stays as it is", [200, 190], [0.57, 0.49]],
])("%s", (_what, given, found) => {
  vi.stubGlobal("OffscreenCanvas", FakeCanvas);
  greys = given;
  const close = vi.fn();
  const { pixels, width, height } = linePixels({ width: 100, height: 50, close } as unknown as ImageBitmap);
  expect([width, height, pixels.length]).toEqual([96, 48, 3 * 96 * 48]);
  expect(rounded(pixels)).toEqual(expect.arrayContaining(found));
  expect(close).toHaveBeenCalled();
});

test("pictures have the sizes that the models take", () => {
  vi.stubGlobal("OffscreenCanvas", FakeCanvas);
  greys = [0];
  expect(linePixels({ width: 1, height: 50, close() {} } as ImageBitmap).width).toBe(8);
  const page = pagePixels(new OffscreenCanvas(100, 140), 0.5);
  expect([page.width, page.height]).toEqual([64, 96]);
  // Each colour is changed by its own mean and deviation.
  expect(rounded(page.pixels)).toEqual([-2.12, -2.04, -1.8]);
});

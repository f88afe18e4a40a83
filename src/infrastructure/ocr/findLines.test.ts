import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { findLines } from "./findLines.ts";

class FakeCanvas {
  readonly width: number;
  readonly height: number;
  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
  }
  getContext = () => ({ drawImage() {} });
  transferToImageBitmap = () => ({ width: this.width, height: this.height });
}
beforeAll(() => void vi.stubGlobal("OffscreenCanvas", FakeCanvas));
afterAll(() => vi.unstubAllGlobals());

const image = (width: number, height: number) => ({ width, height, close() {} }) as ImageBitmap;

test.each([
  [1000, 1400, "1429 x 2000"],
  [2000, 2500, "2000 x 2500"],
  [6000, 8000, "2250 x 3000"],
])("a page of %i x %i is searched at %s", async (width, height, size) => {
  let searched = "";
  await findLines(image(width, height), false, async (canvas) => {
    searched = `${canvas.width} x ${canvas.height}`;
    return [];
  });
  expect(searched).toBe(size);
});

test("boxes side by side are one line, cut out of the page", async () => {
  const boxes = [
    { x: 500, y: 104, width: 300, height: 40 },
    { x: 100, y: 100, width: 350, height: 40 },
    { x: 100, y: 150, width: 700, height: 40 },
  ];
  expect(await findLines(image(2000, 2000), false, async () => boxes)).toEqual([
    {
      image: { width: 700, height: 44 },
      boxes: [
        { x: 0, y: 0, width: 350, height: 40 },
        { x: 400, y: 4, width: 300, height: 40 },
      ],
      bbox: { x0: 100, y0: 100, x1: 800, y1: 144 },
    },
    {
      image: { width: 700, height: 40 },
      boxes: [{ x: 0, y: 0, width: 700, height: 40 }],
      bbox: { x0: 100, y0: 150, x1: 800, y1: 190 },
    },
  ]);
});

test("a sample is the widest boxes, each by itself", async () => {
  const boxes = Array.from({ length: 20 }, (_, at) => ({ x: 0, y: 10, width: at + 1, height: 20 }));
  const lines = await findLines(image(2000, 10), true, async () => boxes);
  expect(lines.map(({ bbox }) => bbox.x1)).toEqual([20, 19, 18, 17, 16, 15, 14, 13]);
});

import { OPS, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { pdfPageImage } from "./pdfPageImage.ts";

class FakeImageData {
  readonly width: number;
  readonly height: number;
  constructor(_pixels: unknown, width: number, height: number) {
    this.width = width;
    this.height = height;
  }
}

class FakeCanvas extends FakeImageData {
  constructor(width: number, height: number) {
    super(undefined, width, height);
  }
  transferToImageBitmap = () => this;
}

beforeAll(() => {
  vi.stubGlobal("OffscreenCanvas", FakeCanvas);
  vi.stubGlobal("ImageData", FakeImageData);
  vi.stubGlobal("createImageBitmap", async (source: unknown) => source);
});
afterAll(() => vi.unstubAllGlobals());

const SIZE = { width: 1000, height: 1500 };
const SCAN = { ...SIZE, bitmap: SIZE };
/** As the browser decodes a JPEG: its brightness, then its colours. */
const FRAME = {
  ...{ format: "I420", displayWidth: 4, displayHeight: 6, allocationSize: () => 36 },
  copyTo: async (planes: Uint8Array) => planes.fill(9),
  close: () => {},
};
const FULL = [600, 0, 0, 900, 0, 0];

type Operation = [operator: number, args: unknown[] | null];
const place = (picture: number, matrix: number[]): Operation[] => [
  [OPS.save, null],
  [OPS.transform, matrix],
  [OPS.paintImageXObject, [`img_${picture}`]],
  [OPS.restore, null],
];

/** A page of 600 × 900 points. Drawn anew it is 2000 × 3000 pixels large. */
async function sizeOfImage(pictures: object[], operations: Operation[], rotate = 0, isOwn = true): Promise<string> {
  const page = {
    pageNumber: 1,
    rotate,
    view: [0, 0, 600, 900],
    getOperatorList: async () => ({
      fnArray: operations.map(([operator]) => operator),
      argsArray: operations.map(([, args]) => args),
    }),
    objs: {
      get: (name: string, use: (picture: unknown) => void) => use(pictures[Number(name.slice(4))]),
      delete: () => isOwn,
    },
    getViewport: ({ scale }: { scale: number }) => ({ width: 600 * scale, height: 900 * scale }),
    render: () => ({ promise: Promise.resolve() }),
    cleanup: vi.fn(),
  };
  const document = { getPage: async () => page } as unknown as PDFDocumentProxy;
  const { width, height } = (await pdfPageImage(document, 1)) as ImageBitmap;
  expect(page.cleanup).toHaveBeenCalledOnce();
  return `${width} x ${height}`;
}

test.each([
  ["a picture that fills the page stands for it", [SCAN], FULL, 0, "1000 x 1500"],
  ["so do bytes of its pixels", [{ width: 2, height: 3, data: new Uint8Array(18) }], FULL, 0, "2 x 3"],
  ["and a decoded frame", [{ width: 4, height: 6, bitmap: FRAME }], FULL, 0, "4 x 6"],
  ["a smaller one is only a part of the page", [SCAN], [300, 0, 0, 400, 0, 0], 0, "2000 x 3000"],
  ["so is one as wide as the page, but not as high", [SCAN], [600, 0, 0, 400, 0, 0], 0, "2000 x 3000"],
  ["one that lies on its side isn't upright", [SCAN], [0, 900, -600, 0, 600, 0], 0, "2000 x 3000"],
  ["nor is one on a turned page", [SCAN], FULL, 90, "2000 x 3000"],
  ["two may be anything", [SCAN, SCAN], FULL, 0, "2000 x 3000"],
  ["as may eight pixels a byte", [{ width: 8, height: 8, data: new Uint8Array(8) }], FULL, 0, "2000 x 3000"],
])("%s", async (_what, pictures, matrix, rotate, size) => {
  const operations = pictures.flatMap((_, at) => place(at, matrix));
  expect(await sizeOfImage(pictures, operations, rotate)).toBe(size);
});

const onItsSide = [0, 0.5, -0.5, 0, 600, 0];

test.each<[string, Operation[], string]>([
  ["letters apart from their paper", [...place(0, FULL), [OPS.paintImageMaskXObject, [{}]]], "2000 x 3000"],
  ["letters as shapes on it", [...place(0, FULL), [OPS.constructPath, [OPS.fill, [], null]]], "2000 x 3000"],
  ["a frame that only cuts", [...place(0, FULL), [OPS.constructPath, [OPS.endPath, [], null]]], "1000 x 1500"],
  ["a ground below", [[OPS.constructPath, [OPS.fill, [], null]], ...place(0, FULL)], "1000 x 1500"],
  [
    "a form that turns it",
    [
      [OPS.paintFormXObjectBegin, [onItsSide, null]],
      ...place(0, [1800, 0, 0, 1200, 0, 0]),
      [OPS.paintFormXObjectEnd, []],
    ],
    "2000 x 3000",
  ],
])("a page of a picture and more: %s", async (_what, operations, size) => {
  expect(await sizeOfImage([SCAN], operations)).toBe(size);
});

test("a picture that other pages show too stays with the PDF reader", async () => {
  const close = vi.fn();
  const frame = { width: 4, height: 6, bitmap: { ...FRAME, close } };
  const copied = vi.spyOn(globalThis, "createImageBitmap");
  for (const isOwn of [false, true]) {
    await sizeOfImage([frame], place(0, FULL), 0, isOwn);
    expect(close).toHaveBeenCalledTimes(isOwn ? 1 : 0);
    copied.mockClear();
    await sizeOfImage([SCAN], place(0, FULL), 0, isOwn);
    expect(copied).toHaveBeenCalledTimes(isOwn ? 0 : 1);
  }
});

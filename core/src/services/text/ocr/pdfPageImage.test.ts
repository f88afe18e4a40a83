/*
 * Feeds pdfPageImage a fake PDF page made of drawing operations and tells by the size of the
 * result which way it went: the embedded picture keeps its own size, while a rendered page comes
 * out at 2000 x 3000. The browser's canvas and image classes are stubbed with plain objects that
 * keep their size and pixels. The later tests look at the pixels themselves, and at who may close
 * or hand out the decoded picture.
 */
import { OPS, type PDFDocumentProxy } from "pdfjs-dist/legacy/build/pdf.mjs";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { pdfPageImage } from "./pdfPageImage.ts";

/**
 * Keeps the pixels it is given, so that a test can read back what would have become the bitmap.
 */
class FakeImageData {
  readonly width: number;
  readonly height: number;
  readonly pixels: unknown;
  constructor(pixels: unknown, width: number, height: number) {
    this.pixels = pixels;
    this.width = width;
    this.height = height;
  }
}

/**
 * Hands out a string without a size unless render() has finished, so a page that is taken too
 * early fails the comparison of sizes.
 */
class FakeCanvas extends FakeImageData {
  constructor(width: number, height: number) {
    super(undefined, width, height);
  }
  isDrawn = false;
  transferToImageBitmap = () => (this.isDrawn ? this : "nothing");
}

beforeAll(() => {
  vi.stubGlobal("OffscreenCanvas", FakeCanvas);
  vi.stubGlobal("ImageData", FakeImageData);
  vi.stubGlobal("createImageBitmap", async (source: unknown) => source);
});
afterAll(() => vi.unstubAllGlobals());

const SIZE = { width: 1000, height: 1500 };
/**
 * The bitmap has no copyTo, so it is treated as an ImageBitmap and not as a video frame.
 */
const SCAN = { ...SIZE, bitmap: SIZE };
/** As the browser decodes a JPEG: its brightness, then its colours. */
const FRAME = {
  ...{ format: "I420", displayWidth: 4, displayHeight: 6, allocationSize: () => 36 },
  // A frame of 4 x 6 has 24 bytes of brightness; the other 12 of its 36 are colours and are cut
  // off before the pixels are expanded.
  copyTo: async (planes: Uint8Array) => planes.fill(9),
  close: () => {},
};
const FULL = [600, 0, 0, 900, 0, 0];

type Operation = [operator: number, args: unknown[] | null];
/**
 * Save and restore enclose the transform, so that one picture's matrix doesn't carry over to the
 * next operation.
 */
const place = (picture: number, matrix: number[]): Operation[] => [
  [OPS.save, null],
  [OPS.transform, matrix],
  [OPS.paintImageXObject, [`img_${picture}`]],
  [OPS.restore, null],
];

/** A page of 600 × 900 points. Drawn anew it is 2000 × 3000 pixels large. */
async function imageOf(pictures: object[], operations: Operation[], rotate = 0, isOwn = true): Promise<FakeImageData> {
  const page = {
    pageNumber: 1,
    rotate,
    view: [0, 0, 600, 900],
    getOperatorList: async () => ({
      fnArray: operations.map(([operator]) => operator),
      argsArray: operations.map(([, args]) => args),
    }),
    // Who asks for what isn't there waits for ever.
    objs: {
      get: (name: string, use: (picture: unknown) => void) => name.startsWith("img_") && use(pictures[+name.slice(4)]),
      // The answer decides whether the bitmap belongs to this page alone and may be handed out or
      // closed.
      delete: () => isOwn,
    },
    commonObjs: {
      get: (name: string, use: (picture: unknown) => void) => name.startsWith("g_") && use(pictures[+name.slice(2)]),
    },
    // At 300 dpi the page would be 2500 x 3750, so the limit on the longest side is what makes it
    // 2000 x 3000.
    getViewport: ({ scale }: { scale: number }) => ({ width: 600 * scale, height: 900 * scale }),
    render: ({ canvas }: { canvas: FakeCanvas }) => ({
      promise: Promise.resolve().then(() => {
        canvas.isDrawn = true;
      }),
    }),
    cleanup: vi.fn(),
  };
  const document = { getPage: async () => page } as unknown as PDFDocumentProxy;
  const image = (await pdfPageImage(document, 1)) as unknown as FakeImageData;
  // The page is cleaned up whether its picture was embedded or rendered.
  expect(page.cleanup).toHaveBeenCalledOnce();
  return image;
}

async function sizeOfImage(...page: Parameters<typeof imageOf>): Promise<string> {
  const { width, height } = await imageOf(...page);
  return `${width} x ${height}`;
}

// A picture must cover 90% of the page both ways, here 540 x 810 points. The one moved right by
// 300 shows only 600 - 300 = 300 points of its width, and the one moved up by 450 only 450 of its
// height. In the last case 8 bytes for 64 pixels are no known number of channels, so the page is
// rendered.
test.each([
  ["a picture that fills the page stands for it", [SCAN], FULL, 0, "1000 x 1500"],
  ["so do bytes of its pixels", [{ width: 2, height: 3, data: new Uint8Array(18) }], FULL, 0, "2 x 3"],
  ["and a decoded frame", [{ width: 4, height: 6, bitmap: FRAME }], FULL, 0, "4 x 6"],
  ["a smaller one is only a part of the page", [SCAN], [300, 0, 0, 400, 0, 0], 0, "2000 x 3000"],
  ["so is one as wide as the page, but not as high", [SCAN], [600, 0, 0, 400, 0, 0], 0, "2000 x 3000"],
  ["one that lies on its side isn't upright", [SCAN], [0, 900, -600, 0, 600, 0], 0, "2000 x 3000"],
  ["nor is one on a turned page", [SCAN], FULL, 90, "2000 x 3000"],
  ["a mirrored one can't be read", [SCAN], [-600, 0, 0, 900, 600, 0], 0, "2000 x 3000"],
  ["nor one upside down", [SCAN], [600, 0, 0, -900, 0, 900], 0, "2000 x 3000"],
  ["one beside the page shows a part of it", [SCAN], [600, 0, 0, 900, 300, 0], 0, "2000 x 3000"],
  ["as does one above it", [SCAN], [600, 0, 0, 900, 0, 450], 0, "2000 x 3000"],
  ["two may be anything", [SCAN, SCAN], FULL, 0, "2000 x 3000"],
  ["as may eight pixels a byte", [{ width: 8, height: 8, data: new Uint8Array(8) }], FULL, 0, "2000 x 3000"],
])("%s", async (_what, pictures, matrix, rotate, size) => {
  const operations = pictures.flatMap((_, at) => place(at, matrix));
  expect(await sizeOfImage(pictures, operations, rotate)).toBe(size);
});

/**
 * Multiplied with the picture's own matrix in the form below, this gives [0, 900, -600, 0, 600,
 * 0], the same sideways place as in the table above.
 */
const onItsSide = [0, 0.5, -0.5, 0, 600, 0];

// Order counts: a filled shape matters only after a picture, as it may be the text, while a ground
// painted before it lies hidden below. A path that ends without paint changes nothing.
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

test("a small picture stays small behind a larger drawing, and one that is moved back fills the page", async () => {
  // Half the page in each direction, so it fills the page only if a doubling is still in force: 2
  // x 300 = 600 and 2 x 450 = 900.
  const half = place(0, [300, 0, 0, 450, 0, 0]);
  const twice = [2, 0, 0, 2, 0, 0];
  const drawing: Operation[] = [
    [OPS.save, null],
    [OPS.transform, twice],
    [OPS.restore, null],
  ];
  const form = (matrix: number[], ...inside: Operation[]): Operation[] => [
    [OPS.paintFormXObjectBegin, [matrix, null]],
    ...inside,
    [OPS.paintFormXObjectEnd, []],
  ];
  // The doubling must end with its restore, and in the next case with the end of its form; if it
  // leaked, the half-sized picture would seem to fill the page.
  expect(await sizeOfImage([SCAN], [...drawing, ...half])).toBe("2000 x 3000");
  expect(await sizeOfImage([SCAN], [...form(twice), ...half])).toBe("2000 x 3000");
  expect(await sizeOfImage([SCAN], form(twice, ...half))).toBe("1000 x 1500");
  const moved = place(0, [600, 0, 0, 900, 300, 450]);
  // The form's shift of -300 and -450 cancels the picture's own, which leaves it at 0, 0.
  expect(await sizeOfImage([SCAN], form([1, 0, 0, 1, -300, -450], ...moved))).toBe("1000 x 1500");
});

// A name that starts with "g_" is looked up among the objects common to the document; in the
// page's own store the fake would never answer.
test("a picture that all pages share is found", async () => {
  expect(
    await sizeOfImage(
      [SCAN],
      [
        [OPS.transform, FULL],
        [OPS.paintImageXObject, ["g_0"]],
      ],
    ),
  ).toBe("1000 x 1500");
});

// The number of channels follows from the bytes per pixel: for 2 pixels, 2 bytes are grey, 6 are
// colours and 8 have transparency too. Without a fourth channel the pixel becomes opaque, 255.
test.each([
  ["in grey", { data: Uint8Array.of(1, 2) }, [1, 1, 1, 255, 2, 2, 2, 255]],
  ["in colours", { data: Uint8Array.of(1, 2, 3, 4, 5, 6) }, [1, 2, 3, 255, 4, 5, 6, 255]],
  ["with transparent places", { data: Uint8Array.of(1, 2, 3, 4, 5, 6, 7, 8) }, [1, 2, 3, 4, 5, 6, 7, 8]],
  [
    "as a decoded frame, by its brightness",
    {
      bitmap: {
        ...{ format: "I420", displayWidth: 2, displayHeight: 1, allocationSize: () => 4 },
        // The two sevens stand for the colours and must not show up in the result.
        copyTo: async (planes: Uint8Array) => planes.set([1, 2, 7, 7]),
        close() {},
      },
    },
    [1, 1, 1, 255, 2, 2, 2, 255],
  ],
])("the pixels of a picture %s are those that are read", async (_how, picture, pixels) => {
  const image = await imageOf([{ width: 2, height: 1, ...picture }], place(0, FULL));
  expect(Array.from(image.pixels as Uint8ClampedArray)).toEqual(pixels);
});

test("a picture that other pages show too stays with the PDF reader", async () => {
  const close = vi.fn();
  const frame = { width: 4, height: 6, bitmap: { ...FRAME, close } };
  const copied = vi.spyOn(globalThis, "createImageBitmap");
  // The shared case comes first, as the calls of close add up over both rounds.
  for (const isOwn of [false, true]) {
    await sizeOfImage([frame], place(0, FULL), 0, isOwn);
    expect(close).toHaveBeenCalledTimes(isOwn ? 1 : 0);
    // Reading the frame makes a bitmap too, so the count starts anew before the plain bitmap,
    // which is copied only if it is shared.
    copied.mockClear();
    await sizeOfImage([SCAN], place(0, FULL), 0, isOwn);
    expect(copied).toHaveBeenCalledTimes(isOwn ? 0 : 1);
  }
});

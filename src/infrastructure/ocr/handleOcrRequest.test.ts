import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { handleOcrRequest, type OcrReader, type OcrRuntime } from "./handleOcrRequest.ts";
import type { OcrModelSet, OcrRequest } from "./workerMessages.ts";

class FakeCanvas {
  readonly width: number;
  readonly height: number;
  constructor(width: number, height: number) {
    this.width = width;
    this.height = height;
  }
  getContext = () => ({ drawImage() {} });
}
beforeAll(() => void vi.stubGlobal("OffscreenCanvas", FakeCanvas));
afterAll(() => vi.unstubAllGlobals());

const box = (width: number, x = 0) => ({ x, y: 10, width, height: 20 });

/** Tells what it was given as the text that it reads. */
const reader = (confidence: number): OcrReader => ({
  detect: async () => Array.from({ length: 20 }, (_, at) => box(at + 1)),
  readPage: async ({ width, height }) => [
    [
      { text: `${width}`, box: box(30), confidence },
      { text: `${height}`, box: box(40, 50), confidence: confidence + 0.1 },
    ],
    [],
  ],
  readBoxes: async (_canvas, boxes) => boxes.map((it) => ({ text: `${it.width}x${it.height}`, box: it, confidence })),
  destroy: async () => {},
});
const runtime: OcrRuntime = { load: () => {}, createReader: async ({ name }) => reader(Number(name)) };

const image = (width: number, height: number) => ({ width, height, close() {} }) as ImageBitmap;
const ask = (request: OcrRequest) => handleOcrRequest(request, runtime);
const open = (names: string[], wasm?: ArrayBuffer) =>
  ask({ type: "open", base: "", threads: 1, wasm, models: names.map((name) => ({ name }) as OcrModelSet) });

test("pages are enlarged but never reduced, lines are read as they are, and the surest recognizer is believed", async () => {
  await expect(open(["0.5"])).rejects.toThrow("first open came without the ONNX Runtime wasm");
  const { session = 0 } = await open(["0.5", "0.8", "0.8"], new ArrayBuffer(1));
  const read = async (width: number, height: number, line: boolean) => {
    const { page, recognizer } = await ask({ type: "recognize", session, image: image(width, height), line });
    return [page?.map(({ text }) => text), recognizer];
  };
  expect(await read(1000, 1400, false)).toEqual([["1429 2000"], "0.8"]);
  expect(await read(3000, 4000, false)).toEqual([["3000 4000"], "0.8"]);
  expect(await read(300, 40, true)).toEqual([["300x40"], "0.8"]);

  const { page, timing } = await ask({ type: "recognize", session, image: image(10, 10), line: false });
  expect(Object.keys(timing ?? {}).sort()).toEqual(["0.5", "0.8", "detect"]);
  expect(page).toEqual([
    { text: "2000 2000", bbox: { x0: 0, y0: 10, x1: 90, y1: 30 }, confidence: expect.closeTo(85) },
  ]);
  const sample = await ask({ type: "sample", session, image: image(10, 10) });
  expect(sample.page?.map(({ bbox }) => bbox.x1)).toEqual([20, 19, 18, 17, 16, 15, 14, 13]);

  await ask({ type: "close", session });
  await expect(ask({ type: "close", session })).rejects.toThrow(`unknown OCR session ${session}`);
});

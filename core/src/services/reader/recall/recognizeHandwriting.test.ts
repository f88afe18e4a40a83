// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { type OcrEngine, type OcrLine, type OcrSession, setOcrEngineFactory } from "#core/text/ocr/ocrEngine.ts";
import { recognizeHandwriting } from "./recognizeHandwriting.ts";

test("what is written is read in one size, wherever it stands on the sheet, without the marks around it", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  const pictures: number[][] = [];
  const recognizeLine = async ({ width, height }: HTMLCanvasElement) => {
    pictures.push([width, height]);
    return ["-im", "Wald."].map((text) => ({ text }) as OcrLine);
  };
  const session: Partial<OcrSession> = { ready: async () => {}, recognizeLine: recognizeLine as never };
  const open = vi.fn(async (_languages: string[]) => session);
  const engine = { languages: async () => ["de", "fr"], open, dispose() {} };
  setOcrEngineFactory(async () => engine as unknown as OcrEngine);
  const lines: number[][][] = [];
  const pen = {
    lineWidth: 1,
    fillRect() {},
    beginPath: () => void lines.push([]),
    lineTo: (...point: number[]) => void lines.at(-1)!.push(point),
    stroke() {},
  };
  vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockReturnValue(pen as never);

  const point = (x: number, y: number) => ({ x, y });
  const strokes = [
    [point(300, 50), point(312, 62)],
    [point(324, 50), point(324, 74)],
  ];
  expect(await recognizeHandwriting(strokes, "de")).toBe("im Wald");
  expect(open.mock.lastCall?.[0]).toEqual(["de"]);
  expect([pictures, pen.lineWidth]).toEqual([[[96, 96]], 3.2]);
  expect(lines).toEqual([
    [
      [24, 24],
      [48, 48],
    ],
    [
      [72, 24],
      [72, 72],
    ],
  ]);
  expect(await recognizeHandwriting([], "de")).toBe("");
});

import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { PixelCanvas } from "./testing/PixelCanvas.ts";
import type { OcrModel, OcrReply, OcrRequest } from "./workerMessages.ts";

/** The letters of this test's alphabet, which are drawn as blocks, each in a grey of its own. */
const LETTERS = { a: 20, b: 80, c: 160 };
const WHITE = 255;
const HEIGHT = 20;
const STEP = 8;

/** The runtime's own module, which its loader must get as it is. */
const runtime = new WebAssembly.Module(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0]));

class Tensor {
  readonly data: Float32Array;
  readonly dims: readonly number[];
  constructor(_type: string, data: Float32Array, dims: readonly number[]) {
    this.data = data;
    this.dims = dims;
  }
}

/** Marks the middle of each line as the real model does, across the gaps between its letters. */
function detect({ data, dims: [, , height = 0, width = 0] }: Tensor): Tensor {
  // What lies around the page is blacker than its letters.
  const isGrey = (pixel = 1) => pixel > -2 && pixel < 0.8;
  const isInk = (x: number, y: number) => x >= 0 && x < width && isGrey(data[y * width + x]);
  const chances = Float32Array.from({ length: width * height }, (_, at) => {
    const [x, y] = [at % width, Math.floor(at / width)];
    // The lines of a page run along its longer side.
    const [along, down] = width > height ? [1, 0] : [0, 1];
    const isNear = (near: number) => {
      const [column, row] = [x + near * along, y + near * down];
      return isInk(column - 3 * down, row - 3 * along) && isInk(column + 3 * down, row + 3 * along);
    };
    for (let near = -8; near <= 8; near += 1) if (isNear(near)) return 0.9;
    return 0.1;
  });
  return new Tensor("", chances, [1, 1, height, width]);
}

/** Reads a line by looking at its middle, every few pixels. */
function recognize({ data, dims: [, , height = 0, width = 0] }: Tensor): Tensor {
  const greys = [WHITE, WHITE + 99, ...Object.values(LETTERS), WHITE + 99];
  const chances = Array.from({ length: Math.floor(width / STEP) }, (_, step) => {
    const grey = (data[(height / 2) * width + (step + 0.5) * STEP]! + 1) * (WHITE / 2);
    return greys.map((letter) => Number(Math.abs(letter - grey) < 30));
  });
  return new Tensor("", Float32Array.from(chances.flat()), [1, chances.length, greys.length]);
}

vi.mock("onnxruntime-web", () => ({
  env: { wasm: {} },
  Tensor,
  InferenceSession: {
    async create(model: Uint8Array) {
      const { module } = await WebAssembly.instantiate(new Uint8Array());
      if (module !== runtime) throw new Error("the runtime isn't compiled");
      const work = { finds: detect, reads: recognize }[new TextDecoder().decode(model)];
      if (!work) throw new Error("no such model");
      return { inputNames: ["x"], run: async ({ x }: { x: Tensor }) => ({ y: work(x) }) };
    },
  },
}));

const page: { onmessage?: (event: { data: object }) => void; postMessage?: (reply: OcrReply) => void } = {};
const { instantiate } = WebAssembly;
beforeAll(() => {
  vi.stubGlobal("OffscreenCanvas", PixelCanvas);
  vi.stubGlobal("self", page);
});
afterAll(() => {
  Object.assign(WebAssembly, { instantiate });
  vi.unstubAllGlobals();
});

async function startWorker(model: OcrModel) {
  vi.resetModules();
  await import("./paddleWorker.ts");
  const { onmessage } = page;
  const ask = (request: OcrRequest) =>
    new Promise<OcrReply>((resolve) => {
      page.postMessage = resolve;
      onmessage?.({ data: { id: 7, ...request } });
    });
  expect(await ask({ type: "open", base: "", runtime, model })).toEqual({ id: 7, ok: true });
  return ask;
}

/** A page of a single line that falls on its way to the right. Blanks in it are wide gaps. */
function pageWith(text: string): PixelCanvas {
  const page = new PixelCanvas(2000, 80);
  page.greys.fill(WHITE);
  for (const [at, letter] of [...text].entries()) {
    if (letter === " ") continue;
    for (let x = 200 + 24 * at; x < 212 + 24 * at; x += 1) {
      const top = Math.round(16 + 0.1 * (x - 200));
      for (let y = top; y < top + HEIGHT; y += 1) {
        page.greys[y * page.width + x] = LETTERS[letter as keyof typeof LETTERS];
      }
    }
  }
  return page;
}

/** Turns a page as if its sheet lay on the left side. */
function onEnd({ width, height, greys }: PixelCanvas): PixelCanvas {
  const turned = new PixelCanvas(height, width);
  for (const [at, grey] of greys.entries()) {
    const [x, y] = [at % width, Math.floor(at / width)];
    turned.greys[(width - 1 - x) * height + y] = grey;
  }
  return turned;
}

test("a line is read as it stands on its page, however that lies", async () => {
  const find = await startWorker({ detection: new Blob(["finds"]) });
  const read = await startWorker({
    recognition: new Blob(["r????"]),
    // The dictionary begins with a blank of its own.
    dictionary: new Blob(["\u3000\na\nb\nc\n"]),
    patch: [new Blob(['{"writes":[{"offset":1,"stride":4,"count":1}]}']), new Blob(["eads"])],
  });
  const text = "abcacbabcbac";
  const askew = pageWith("abcacb   abcbac");
  for (const image of [askew, onEnd(askew)]) {
    const found = await find({ type: "find", image: image as never, isSample: false });
    const lines = found.ok ? (found.lines ?? []) : [];
    expect(lines).toHaveLength(1);
    for (const [isUpsideDown, expected] of [
      [false, text],
      [true, [...text].reverse().join("")],
    ] as const) {
      const answer = await read({ type: "read", image: lines[0]!.image, isUpsideDown });
      const line = { text: expected, confidence: 100, ink: 1 - LETTERS.a / WHITE };
      expect(answer).toMatchObject({ id: 7, ok: true, line });
    }
  }
  const mistaken = await find({ type: "read", image: askew as never, isUpsideDown: false });
  expect(mistaken).toEqual({ id: 7, ok: false, error: "not opened to read" });
});

import { beforeEach, expect, test, vi } from "vitest";
import { type OcrLine, type OcrSession, setOcrEngineFactory } from "./ocrEngine.ts";
import { ocrPdfDocument, prepareOcr } from "./ocrPdfDocument.ts";

let engines: { open: ReturnType<typeof vi.fn>; dispose: ReturnType<typeof vi.fn> }[] = [];
beforeEach(() => {
  engines = [];
  setOcrEngineFactory(async () => {
    const engine = { open: vi.fn(async () => ({}) as OcrSession), dispose: vi.fn() };
    engines.push(engine);
    return { ...engine, wordsOf: vi.fn(), firstPass: ["en", "fr"], languages: async () => ["en", "zh-Hans"] };
  });
});

/** Its pages can't be read, so that the engine has been asked for everything that comes before them. */
const read = () => ocrPdfDocument(new Blob()).catch(() => {});
const scan = vi.hoisted(() => ({ signal: undefined as AbortSignal | undefined, close: vi.fn() }));
vi.mock("./openScan.ts", () => ({
  openScan: async (_file: Blob, signal?: AbortSignal) => {
    scan.signal = signal;
    const bookText = async (recognised: OcrLine[][]) => `${recognised.length} page, put together by its worker`;
    return { pages: 1, close: scan.close, pageImage: async () => ({}), bookText };
  },
}));

test("the engine that was prepared reads one document, with the recognizers it has loaded", async () => {
  prepareOcr(new AbortController().signal);
  await expect.poll(() => engines[0]?.open.mock.calls.length).toBe(1);
  scan.close.mockClear();
  await read();
  expect(scan.close).toHaveBeenCalledOnce();
  expect(engines).toHaveLength(1);
  const [prepared, asked] = engines[0]?.open.mock.calls ?? [];
  expect(asked?.slice(0, 2)).toEqual(prepared);
  expect(prepared?.[0]).toEqual(["en"]);
  expect(engines[0]?.dispose).toHaveBeenCalledOnce();
  await read();
  expect(engines).toHaveLength(2);
});

test("the text of a document is put together where its pages are drawn", async () => {
  const text = "The old man walked slowly to the harbour because he wanted to see the ship from the north.";
  const read = async () => [{ text, confidence: 95, bbox: { x0: 0, y0: 0, x1: 100, y1: 10 } }];
  const session: OcrSession = { parallel: 1, ready: read, recognize: read, recognizeLine: read, sample: read };
  setOcrEngineFactory(async () => ({
    open: async () => session,
    dispose() {},
    wordsOf: async () => new Set(),
    firstPass: ["en"],
    languages: async () => ["en"],
  }));
  expect(await ocrPdfDocument(new Blob())).toBe("1 page, put together by its worker");
});

test("one that isn't needed is disposed of once it has loaded", async () => {
  const dropped = new AbortController();
  prepareOcr(dropped.signal);
  dropped.abort();
  await expect.poll(() => engines[0]?.dispose.mock.calls.length).toBe(1);
  expect(engines[0]?.open).toHaveBeenCalledOnce();
  await read();
  expect(engines).toHaveLength(2);
});

test("a document that nobody wants any more is left at once, whatever is being read", async () => {
  const stopping = new AbortController();
  const dispose = vi.fn();
  const open = vi.fn(() => new Promise<OcrSession>(() => {}));
  setOcrEngineFactory(async () => ({
    open,
    dispose,
    wordsOf: vi.fn(),
    firstPass: ["en"],
    languages: async () => ["en"],
  }));
  const reading = ocrPdfDocument(new Blob(), undefined, stopping.signal);
  await expect.poll(() => open.mock.calls.length).toBe(1);
  stopping.abort();
  await expect(reading).rejects.toThrow("aborted");
  expect(dispose).toHaveBeenCalledOnce();
  // The worker that draws its pages is told, too.
  expect(scan.signal?.aborted).toBe(true);
  // It may have been left before the recognizer was there.
  await expect(ocrPdfDocument(new Blob(), undefined, AbortSignal.abort())).rejects.toThrow("aborted");
  expect([open, dispose].map(({ mock }) => mock.calls.length)).toEqual([1, 2]);
});

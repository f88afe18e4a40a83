import { meanConfidence } from "#core/text/ocr/meanConfidence.ts";
import type { OcrLine } from "#core/text/ocr/ocrEngine.ts";
import type { OcrAnswer, OcrModelSet, OcrRequest } from "./workerMessages.ts";

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Item {
  text: string;
  box: Box;
  /** 0 to 1. */
  confidence: number;
}

/** One recognizer at work. */
export interface OcrReader {
  detect: (canvas: OffscreenCanvas, longestSide: number) => Promise<Box[]>;
  readPage: (canvas: OffscreenCanvas) => Promise<Item[][]>;
  /** One item for each box. */
  readBoxes: (canvas: OffscreenCanvas, boxes: Box[]) => Promise<Item[]>;
  destroy: () => Promise<void>;
}

export interface OcrRuntime {
  load: (base: string, wasm: ArrayBuffer, threads: number) => void;
  createReader: (models: OcrModelSet) => Promise<OcrReader>;
}

type Readers = { name: string; reader: OcrReader }[];

/** Small print needs the pixels. */
const TARGET_LONG_SIDE = 2000;
const SAMPLE_DETECT_SIDE = 960;
const SAMPLE_LINES = 8;

const sessions = new Map<number, Readers>();
let nextSession = 1;
let isRuntimeLoaded = false;

/** The worker's whole work. */
export async function handleOcrRequest(request: OcrRequest, runtime: OcrRuntime): Promise<OcrAnswer> {
  switch (request.type) {
    case "open":
      return { session: await open(request, runtime) };
    case "close": {
      const readers = readersOf(request.session);
      sessions.delete(request.session);
      await Promise.all(readers.map(({ reader }) => reader.destroy()));
      return {};
    }
    case "recognize": {
      const readers = readersOf(request.session);
      if (!request.line)
        return readBest(readers, drawScaled(request.image), (reader, canvas) => reader.readPage(canvas));
      return readBest(readers, draw(request.image, 1), async (reader, canvas) => {
        const { width, height } = canvas;
        return [await reader.readBoxes(canvas, [{ x: 0, y: 0, width, height }])];
      });
    }
    case "sample":
      return readSample(readersOf(request.session), drawScaled(request.image));
  }
}

async function open({ base, wasm, threads, models }: Extract<OcrRequest, { type: "open" }>, runtime: OcrRuntime) {
  if (!isRuntimeLoaded) {
    if (!wasm) throw new Error("OCR worker: first open came without the ONNX Runtime wasm");
    runtime.load(base, wasm, threads);
    isRuntimeLoaded = true;
  }
  const readers = await Promise.all(
    models.map(async (set) => ({ name: set.name, reader: await runtime.createReader(set) })),
  );
  const session = nextSession;
  nextSession += 1;
  sessions.set(session, readers);
  return session;
}

function readersOf(session: number): Readers {
  const readers = sessions.get(session);
  if (!readers) throw new Error(`unknown OCR session ${session}`);
  return readers;
}

const drawScaled = (image: ImageBitmap) =>
  draw(image, Math.max(1, TARGET_LONG_SIDE / Math.max(image.width, image.height)));

function draw(image: ImageBitmap, scale: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(Math.round(image.width * scale), Math.round(image.height * scale));
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("2d canvas unavailable in worker");
  context.imageSmoothingQuality = "high";
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  image.close();
  return canvas;
}

async function readSample(readers: Readers, canvas: OffscreenCanvas): Promise<OcrAnswer> {
  const startedAt = performance.now();
  const boxes = (await readers[0]?.reader.detect(canvas, SAMPLE_DETECT_SIDE)) ?? [];
  const widest = boxes.toSorted((a, b) => b.width - a.width).slice(0, SAMPLE_LINES);
  const detect = Math.round(performance.now() - startedAt);
  const readWidest = async (reader: OcrReader) => (await reader.readBoxes(canvas, widest)).map((item) => [item]);
  return readBest(readers, canvas, readWidest, detect);
}

/** Every recognizer reads, and the one that is surest is believed. */
async function readBest(
  readers: Readers,
  canvas: OffscreenCanvas,
  read: (reader: OcrReader, canvas: OffscreenCanvas) => Promise<Item[][]>,
  detect = 0,
): Promise<OcrAnswer> {
  const timing: Record<string, number> = { detect };
  let best: { page: OcrLine[]; recognizer?: string; confidence: number } = { page: [], confidence: -1 };
  for (const { name, reader } of readers) {
    const startedAt = performance.now();
    const page = (await read(reader, canvas)).filter((items) => items.length > 0).map(toLine);
    timing[name] = Math.round(performance.now() - startedAt);
    const confidence = meanConfidence(page);
    if (confidence > best.confidence) best = { page, recognizer: name, confidence };
  }
  return { page: best.page, recognizer: best.recognizer, timing };
}

function toLine(items: Item[]): OcrLine {
  const boxes = items.map(({ box }) => box);
  return {
    text: items.map(({ text }) => text).join(" "),
    bbox: {
      x0: Math.min(...boxes.map(({ x }) => x)),
      y0: Math.min(...boxes.map(({ y }) => y)),
      x1: Math.max(...boxes.map(({ x, width }) => x + width)),
      y1: Math.max(...boxes.map(({ y, height }) => y + height)),
    },
    confidence: (100 * items.reduce((sum, { confidence }) => sum + confidence, 0)) / items.length,
  };
}

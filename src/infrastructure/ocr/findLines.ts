import { LONGEST_SIDE, type MovableImage } from "#core/text/ocr/ocrEngine.ts";
import { linesOf } from "./linesOf.ts";
import type { Box, FoundLine } from "./workerMessages.ts";

type DetectBoxes = (canvas: OffscreenCanvas, longestSide: number) => Promise<Box[]>;

/** Small print needs the pixels. */
const LEAST_LONG_SIDE = 2000;
const PAGE_DETECT_SIDE = 1200;
const SAMPLE_DETECT_SIDE = 960;
const SAMPLE_LINES = 8;

/** The lines of a page, in reading order; of a sample only the widest boxes. */
export async function findLines(image: MovableImage, isSample: boolean, detect: DetectBoxes): Promise<FoundLine[]> {
  const [width, height] =
    "displayWidth" in image ? [image.displayWidth, image.displayHeight] : [image.width, image.height];
  const longSide = Math.max(width, height);
  const scale = Math.min(Math.max(longSide, LEAST_LONG_SIDE), LONGEST_SIDE) / longSide;
  const canvas = draw(image, Math.round(width * scale), Math.round(height * scale));
  const boxes = await detect(canvas, isSample ? SAMPLE_DETECT_SIDE : PAGE_DETECT_SIDE);
  const widest = () => boxes.toSorted((a, b) => b.width - a.width).slice(0, SAMPLE_LINES);
  const lines = isSample ? widest().map((box) => [box]) : linesOf(boxes);
  return lines.map((line) => cutOut(canvas, line));
}

export function draw(image: MovableImage, width: number, height: number): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext("2d");
  if (!context) throw new Error("2d canvas unavailable in worker");
  context.imageSmoothingQuality = "high";
  context.drawImage(image, 0, 0, width, height);
  image.close();
  return canvas;
}

function cutOut(canvas: OffscreenCanvas, boxes: readonly Box[]): FoundLine {
  const x0 = Math.min(...boxes.map(({ x }) => x));
  const y0 = Math.min(...boxes.map(({ y }) => y));
  const x1 = Math.max(...boxes.map(({ x, width }) => x + width));
  const y1 = Math.max(...boxes.map(({ y, height }) => y + height));
  const part = new OffscreenCanvas(x1 - x0, y1 - y0);
  part.getContext("2d")?.drawImage(canvas, -x0, -y0);
  return {
    image: part.transferToImageBitmap(),
    boxes: boxes.map((box) => ({ ...box, x: box.x - x0, y: box.y - y0 })),
    bbox: { x0, y0, x1, y1 },
  };
}

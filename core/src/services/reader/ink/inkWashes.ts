import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { decodeStroke, type InkPoint, strokePathData } from "./strokes.ts";

/** A stroke of the highlighter over one line of text. */
export interface InkWash {
  /** An SVG path in pixels. */
  d: string;
  /** The width of the stroke in pixels. */
  w: number;
}

const WASH_WIDTH = 0.76;
const WOBBLE_FACTOR = 0.5;
const WOBBLE_LIMIT = 0.15;
/** How far a wash stays inside the words, as a part of its width. Its ends are round and would reach beyond them. */
const END_INSET = 0.35;
const IN_LINES = { x: 0, y: 0, unit: 1 };

/** The washes of a highlight, one a line, wavering as the hand did. `range` is the part of the book that it covers. */
export function inkWashesOfMark(
  { kind, stroke }: InkMark,
  rects: readonly Rect[],
  page: Page,
  { rawStart, rawEnd }: Pick<InkMark, "rawStart" | "rawEnd">,
): InkWash[] {
  if (kind !== "highlight") return [];
  const length = rawEnd - rawStart || 1;
  const from = (Math.max(rawStart, page.rawStart) - rawStart) / length;
  const to = (Math.min(rawEnd, page.rawEnd) - rawStart) / length;
  const [drawn] = stroke.strokes;
  return inkWashPaths(drawn ? decodeStroke(drawn, IN_LINES) : [], rects, { from, to });
}

function inkWashPaths(
  stroke: readonly InkPoint[],
  rects: readonly Rect[],
  shown: { from: number; to: number },
): InkWash[] {
  const samples = pointsOnLines(samplesOf(stroke, shown), rects);
  return rects.map(({ x, y, w, h }, line) => {
    const middle = y + h / 2;
    const width = Math.round(WASH_WIDTH * h);
    const left = x + END_INSET * width;
    const right = Math.max(left, x + w - END_INSET * width);
    const start = { x, y: middle };
    const end = { x: x + w, y: middle };
    const path = [
      ...(line > 0 ? [start] : []),
      ...samples.filter((sample) => sample.line === line),
      ...(line < rects.length - 1 ? [end] : []),
    ];
    const points = path.length < 2 ? [start, end] : path;
    return {
      d: strokePathData(points.map((point) => ({ ...point, x: Math.min(right, Math.max(left, point.x)) }))),
      w: width,
    };
  });
}

/** How far along the shown part each point of the stroke lies, from 0 to 1, and how far it strays from the middle. */
function samplesOf(stroke: readonly InkPoint[], { from, to }: { from: number; to: number }) {
  const points = stroke.length < 2 ? [IN_LINES, { x: 1, y: 0 }] : stroke;
  const left = Math.min(...points.map(({ x }) => x));
  const span = Math.max(...points.map(({ x }) => x)) - left || 1;
  const meanY = points.reduce((sum, { y }) => sum + y, 0) / points.length;
  return points
    .map(({ x, y }) => ({ u: (x - left) / span, dy: y - meanY }))
    .filter(({ u }) => u >= from && u <= to)
    .map(({ u, dy }) => ({ u: (u - from) / (to - from || 1), dy }));
}

/** Lays the samples along the lines as if these stood end to end. */
function pointsOnLines(samples: readonly { u: number; dy: number }[], rects: readonly Rect[]) {
  const total = rects.reduce((sum, { w }) => sum + w, 0);
  return samples.map(({ u, dy }) => {
    let distance = u * total;
    let line = 0;
    while (line < rects.length - 1 && distance > (rects[line] as Rect).w) {
      distance -= (rects[line] as Rect).w;
      line += 1;
    }
    const { x, y, w, h } = rects[line] as Rect;
    const wobble = Math.max(-WOBBLE_LIMIT * h, Math.min(WOBBLE_LIMIT * h, dy * h * WOBBLE_FACTOR));
    return { line, x: x + Math.min(distance, w), y: y + h / 2 + wobble };
  });
}

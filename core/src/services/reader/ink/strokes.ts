import type { EncodedStroke, StrokeSet } from "#core/data/backend/records/ink.ts";

export interface InkPoint {
  x: number;
  y: number;
}

/** Where a stored stroke begins to count, and how many pixels make one of its units. */
export interface StrokeOrigin extends InkPoint {
  unit: number;
}

export interface StrokeBounds {
  l: number;
  r: number;
  t: number;
  b: number;
  w: number;
  h: number;
}

/** The strokes of a handwritten note are measured in lines of its sheet, which are 32 pixels apart. */
export const INK_PAD_ORIGIN: StrokeOrigin = { x: 0, y: 0, unit: 32 };
const INK_TAP_SLOP_PX = 4;
const INK_TAP_MAX_POINTS = 3;

/** Stores a stroke as the steps between its rounded points. So rounding errors don't add up, however long it is. */
export function encodeStroke(points: readonly InkPoint[], { x, y, unit }: StrokeOrigin): EncodedStroke {
  let lastX = 0;
  let lastY = 0;
  const pts = points.flatMap((point) => {
    const nextX = Math.round(((point.x - x) / unit) * 100);
    const nextY = Math.round(((point.y - y) / unit) * 100);
    const step = [nextX - lastX, nextY - lastY];
    lastX = nextX;
    lastY = nextY;
    return step;
  });
  return { pts };
}

export function decodeStroke({ pts }: EncodedStroke, { x, y, unit }: StrokeOrigin): InkPoint[] {
  const points: InkPoint[] = [];
  let sumX = 0;
  let sumY = 0;
  for (let at = 0; at + 1 < pts.length; at += 2) {
    sumX += pts[at] as number;
    sumY += pts[at + 1] as number;
    points.push({ x: x + (sumX / 100) * unit, y: y + (sumY / 100) * unit });
  }
  return points;
}

export function strokeSetOf(strokes: readonly (readonly InkPoint[])[], origin: StrokeOrigin): StrokeSet {
  return { v: 1, strokes: strokes.map((points) => encodeStroke(points, origin)) };
}

/** The points as an SVG path. */
export function strokePathData(points: readonly InkPoint[]): string {
  return points.map(({ x, y }, at) => `${at === 0 ? "M" : "L"}${x.toFixed(1)} ${y.toFixed(1)}`).join(" ");
}

export function strokeBounds(points: readonly InkPoint[]): StrokeBounds {
  const bounds = { l: Infinity, r: -Infinity, t: Infinity, b: -Infinity };
  for (const { x, y } of points) {
    bounds.l = Math.min(bounds.l, x);
    bounds.r = Math.max(bounds.r, x);
    bounds.t = Math.min(bounds.t, y);
    bounds.b = Math.max(bounds.b, y);
  }
  return { ...bounds, w: bounds.r - bounds.l, h: bounds.b - bounds.t };
}

export function distanceBetween(a: InkPoint, b: InkPoint): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** Whether a stroke was only a tap, in which a pen hardly ever stays on one pixel. */
export function isInkTap(points: readonly InkPoint[]): boolean {
  const [first, last] = [points[0], points.at(-1)];
  return !!first && !!last && points.length <= INK_TAP_MAX_POINTS && isWithinTapSlop(first, last);
}

export function isWithinTapSlop(a: InkPoint, b: InkPoint): boolean {
  return distanceBetween(a, b) <= INK_TAP_SLOP_PX;
}

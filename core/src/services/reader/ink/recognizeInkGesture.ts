import type { InkKind, InkTool } from "#core/data/backend/records/ink.ts";
import type { WordRect } from "#core/text/pages/pageGeometry.ts";
import { distanceBetween, type InkPoint, strokeBounds } from "./strokes.ts";

/** What a stroke means for the words that it was drawn over. Display offsets on the page. */
export interface InkGesture {
  kind: InkKind;
  start: number;
  end: number;
  /** The second word of a link. */
  start2: number | null;
  end2: number | null;
}

/** The part of a word's width that a stroke must cover. */
const COVERED_SHARE = 0.34;
const BAND_SLACK_X = 3;

/** Tells what a stroke means for `words`, which have to be in the order of the text. Null when it marks nothing. */
export function recognizeInkGesture(
  points: readonly InkPoint[],
  tool: InkTool,
  words: readonly WordRect[],
  lineHeight: number,
): InkGesture | null {
  const kind = tool === "highlighter" ? "highlight" : classifyStroke(points, lineHeight);
  if (!kind || points.length < 2) return null;
  if (kind === "link") return linkBetween(points, words);
  const marked =
    kind === "circle" ? wordsInCircle(points, words, lineHeight) : wordsUnderStroke(points, words, kind, lineHeight);
  const [first, last] = [marked[0], marked.at(-1)];
  return first && last ? { kind, start: first.s, end: last.e, start2: null, end2: null } : null;
}

export function classifyStroke(
  points: readonly InkPoint[],
  lineHeight: number,
): "circle" | "link" | "underline" | undefined {
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last || points.length < 2) return undefined;
  const { w, h } = strokeBounds(points);
  const chord = distanceBetween(first, last);
  const length = points.reduce((sum, point, at) => sum + distanceBetween(point, points[at - 1] ?? point), 0);
  const closure = length === 0 ? 1 : chord / length;
  if (closure < 0.42 && w > 24 && h > 0.55 * lineHeight) return "circle";
  if (chord > 2 * lineHeight && closure > 0.75 && h > 0.7 * lineHeight) return "link";
  return h < 0.7 * lineHeight && w > 10 ? "underline" : undefined;
}

function linkBetween(points: readonly InkPoint[], words: readonly WordRect[]): InkGesture | null {
  const from = nearestWordRect(points[0] as InkPoint, words);
  const to = nearestWordRect(points.at(-1) as InkPoint, words);
  if (!from || !to || from.s === to.s) return null;
  return { kind: "link", start: from.s, end: from.e, start2: to.s, end2: to.e };
}

function nearestWordRect({ x, y }: InkPoint, words: readonly WordRect[]): WordRect | undefined {
  const under = words.find(({ l, r, t, b }) => x >= l - 2 && x <= r + 2 && y >= t - 4 && y <= b + 4);
  const distanceTo = ({ l, r, t, b }: WordRect) => Math.hypot(Math.max(l - x, 0, x - r), Math.max(t - y, 0, y - b));
  return under ?? leastBy(words, distanceTo);
}

/** The item with the smallest value, the first one if there are several. */
export function leastBy<T>(items: readonly T[], measure: (item: T) => number): T | undefined {
  let least: { item: T; value: number } | undefined;
  for (const item of items) {
    const value = measure(item);
    if (!least || value < least.value) least = { item, value };
  }
  return least?.item;
}

function wordsUnderStroke(
  points: readonly InkPoint[],
  words: readonly WordRect[],
  kind: "underline" | "highlight",
  lineHeight: number,
): WordRect[] {
  return words.filter(({ l, r, t, b }) => {
    const height = b - t;
    const top = kind === "underline" ? t + 0.35 * height : t - 0.45 * height;
    const bottom = kind === "underline" ? b + 0.5 * lineHeight : b + 0.45 * height;
    const isInBand = (point: InkPoint | undefined) => point !== undefined && point.y >= top && point.y <= bottom;
    let from = Infinity;
    let to = -Infinity;
    points.forEach((point, at) => {
      if (!isInBand(point)) return;
      const before = points[at - 1];
      const start = before && isInBand(before) ? before : point;
      const left = Math.max(l - BAND_SLACK_X, Math.min(start.x, point.x));
      const right = Math.min(r + BAND_SLACK_X, Math.max(start.x, point.x));
      if (left > right) return;
      from = Math.min(from, left);
      to = Math.max(to, right);
    });
    return to - from > COVERED_SHARE * (r - l);
  });
}

function wordsInCircle(points: readonly InkPoint[], words: readonly WordRect[], lineHeight: number): WordRect[] {
  const { l: left, r: right, t: top, b: bottom, h } = strokeBounds(points);
  const isTall = h > 1.7 * lineHeight;
  const isNear = ({ t, b }: WordRect) => Math.abs((t + b) / 2 - (top + bottom) / 2) <= 0.62 * lineHeight;
  const enclosed = words.filter(
    (word) => (isTall || isNear(word)) && pointInPolygon(points, (word.l + word.r) / 2, (word.t + word.b) / 2),
  );
  if (enclosed.length > 0) return enclosed;
  const overlapOf = ({ l, r }: WordRect) => Math.min(r, right) - Math.max(l, left);
  const touched = words.filter((word) => isNear(word) && overlapOf(word) > 0.3 * (word.r - word.l));
  const most = leastBy(touched, (word) => -overlapOf(word));
  return most ? [most] : [];
}

/** Whether a point lies inside a polygon, whose last point is joined to its first. */
export function pointInPolygon(polygon: readonly InkPoint[], x: number, y: number): boolean {
  return polygon.reduce((isInside, point, at) => {
    const before = polygon.at(at - 1) as InkPoint;
    const crosses = point.y > y !== before.y > y;
    const crossesAt = ((before.x - point.x) * (y - point.y)) / (before.y - point.y) + point.x;
    return crosses && x < crossesAt ? !isInside : isInside;
  }, false);
}

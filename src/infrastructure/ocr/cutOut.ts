import { contextOf } from "./contextOf.ts";
import type { StraightBox } from "./straightPages.ts";
import type { FoundLine } from "./workerMessages.ts";

/**
 * The room around a line, in heights of a line. With less, letters and hyphens are cut, and the recognizer doesn't see
 * the blanks between words.
 */
const PADDING = { above: 0.25, beside: 0.5 };

/** Draws the parts of a line straight beside each other, without what is far between them. */
export function cutOut(canvas: OffscreenCanvas, line: readonly StraightBox[]): FoundLine {
  const parts = line.toSorted((a, b) => a.x - b.x);
  const highest = Math.max(...parts.map(({ height }) => height));
  const ends = parts.map(({ x, width }) => [x, x + width] as const);
  const cuts = ends.map(([start, end], at) => {
    const [before, after] = [ends[at - 1]?.[1], ends[at + 1]?.[0]];
    return {
      from: Math.max(start - highest * PADDING.beside, before === undefined ? -Infinity : (before + start) / 2),
      to: Math.min(end + highest * PADDING.beside, after === undefined ? Infinity : (end + after) / 2),
    };
  });
  const width = cuts.reduce((sum, { from, to }) => sum + Math.max(0, to - from), 0);
  const strip = new OffscreenCanvas(Math.round(width), Math.round(highest * (1 + 2 * PADDING.above)));
  const context = contextOf(strip);
  context.fillStyle = "white";
  context.fillRect(0, 0, strip.width, strip.height);
  let left = 0;
  for (const [at, { x, width, region, slope }] of parts.entries()) {
    const { from, to } = cuts[at]!;
    if (to <= from) continue;
    context.save();
    context.beginPath();
    context.rect(left, 0, to - from, strip.height);
    context.clip();
    context.translate(left + x + width / 2 - from, strip.height / 2);
    context.transform(1, -slope, 0, 1, 0, 0);
    context.drawImage(canvas, -region.x, -region.y);
    context.restore();
    left += to - from;
  }
  const bbox = {
    x0: Math.min(...parts.map(({ x }) => x)),
    y0: Math.min(...parts.map(({ y }) => y)),
    x1: Math.max(...parts.map(({ x, width }) => x + width)),
    y1: Math.max(...parts.map((box) => box.y + box.height)),
  };
  return { image: strip.transferToImageBitmap(), bbox };
}

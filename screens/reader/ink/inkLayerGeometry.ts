import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import type { InkPoint } from "#core/reader/ink/strokes.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";

const FALLBACK_LINE_HEIGHT_PX = 28;

/** Where the ink layer and the page's text lie, measured anew at each call. Null while the page has no text. */
export function inkLayerGeometry(layer: HTMLElement | null): InkGeometry | null {
  const root = layer?.offsetParent?.querySelector<HTMLElement>(".reader-content");
  if (!layer || !root) return null;
  const lineHeight = Number.parseFloat(getComputedStyle(root).lineHeight) || FALLBACK_LINE_HEIGHT_PX;
  return { root, origin: layer.getBoundingClientRect(), lineHeight };
}

export function toLayer({ clientX, clientY }: { clientX: number; clientY: number }, origin: DOMRect): InkPoint {
  return { x: clientX - origin.left, y: clientY - origin.top };
}

export function toWindow({ x, y, w, h }: Rect, origin: DOMRect): Rect {
  return { x: x + origin.left, y: y + origin.top, w, h };
}

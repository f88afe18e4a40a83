export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

/** `x` is the popover's centre; `y` its bottom edge, or its top edge once it is flipped below the point. */
export interface Placement extends Point {
  flipped: boolean;
}

const BELOW_POINT_PX = 28;

export function placePopover(point: Point, popover: Size, viewport: Size, margin = 12): Placement {
  const half = popover.width / 2;
  const x = Math.max(half + margin, Math.min(point.x, viewport.width - half - margin));
  const flipped = point.y - popover.height < margin;
  const lowest = viewport.height - margin - (flipped ? popover.height : 0);
  return { x, y: Math.min(flipped ? point.y + BELOW_POINT_PX : point.y, lowest), flipped };
}

export function viewportSize(): Size {
  return { width: window.innerWidth, height: window.innerHeight };
}

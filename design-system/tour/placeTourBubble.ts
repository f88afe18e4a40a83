export type TourSide = "left" | "right" | "above" | "below";

/** An element's box within the tour's layer, whose size is `fw` × `fh`. */
export interface Spot {
  l: number;
  t: number;
  w: number;
  h: number;
  fw: number;
  fh: number;
}

/** Where the card stands: from the left, and from the top, from the bottom or around a middle. */
export interface TourPlacement {
  x: number;
  t?: number;
  b?: number;
  mid?: number;
  /** Whether the card stands beside its target, without covering it. */
  fits: boolean;
  side?: TourSide;
}

const CARD_WIDTH = 292;
/** The height that a card is taken to have until it is measured. */
export const CARD_HEIGHT = 140;
const GAP = 15;
const EDGE = 16;
const OPPOSITE: Record<TourSide, TourSide> = { left: "right", right: "left", above: "below", below: "above" };

/** Puts the card on the preferred side of its target, else on the other, else over its lower edge. */
export function placeTourBubble(
  { l, t, w, h, fw, fh }: Spot,
  preferred: TourSide,
  cardHeight = CARD_HEIGHT,
): TourPlacement {
  const room = { left: l, right: fw - (l + w), above: t, below: fh - (t + h) };
  const hasRoom = (side: TourSide) =>
    room[side] >= GAP + (side === "left" || side === "right" ? CARD_WIDTH : cardHeight);
  const side = hasRoom(preferred) ? preferred : OPPOSITE[preferred];
  const within = (x: number) => Math.min(Math.max(x, EDGE), Math.max(EDGE, fw - CARD_WIDTH - EDGE));
  if (!hasRoom(side)) {
    const lowest = Math.max(EDGE, fh - cardHeight - EDGE);
    return {
      x: within(l + (w - CARD_WIDTH) / 2),
      b: Math.min(Math.max(fh - (t + h) + GAP, EDGE), lowest),
      fits: false,
    };
  }
  const places = {
    left: { x: l - GAP - CARD_WIDTH, mid: t + h / 2 },
    right: { x: l + w + GAP, mid: t + h / 2 },
    above: { x: l, b: fh - t + GAP },
    below: { x: l, t: t + h + GAP },
  };
  return { ...places[side], x: within(places[side].x), fits: true, side };
}

/** The light around a target, a little larger than that. */
export function spotlightBox({ l, t, w, h, fw, fh }: Spot): {
  left: number;
  top: number;
  width: number;
  height: number;
} {
  const left = Math.round(Math.max(0, l - 6));
  const top = Math.round(Math.max(0, t - 4));
  return {
    left,
    top,
    width: Math.round(Math.min(fw, l + w + 6)) - left,
    height: Math.round(Math.min(fh, t + h + 4)) - top,
  };
}

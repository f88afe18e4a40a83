import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { cssVars } from "#design/foundations/markup.ts";
import type { Point, Size } from "#design/interaction/placePopover.ts";

const PLACEMENT_GAP_PX = 18;
const PLACEMENT_MARGIN_PX = 12;

const ANCHOR_PLACEMENTS = {
  wordCard: { side: "below", x: "--el-pop-x", y: "--el-pop-y", log: "[useWordCardAnchor] place" },
  inkPad: { side: "below", x: "--el-ink-pad-x", y: "--el-ink-pad-y", log: "[ink] place pad" },
  recallAnswer: { side: "below", x: "--recall-x", y: "--recall-y", log: "[recall] place pad" },
  selectionBar: { side: "above", x: "--el-sel-x", y: "--el-sel-y", log: "[useSelectionBarAnchor] place" },
} as const;

/** The top left corner of a card beside a point, both within the container. */
export function placeBeside(point: Point, card: Size, container: Size, side: "above" | "below"): Point {
  const right = container.width - card.width - PLACEMENT_MARGIN_PX;
  const x = Math.max(PLACEMENT_MARGIN_PX, Math.min(point.x - card.width / 2, right));
  const above = point.y - PLACEMENT_GAP_PX - card.height;
  const below = point.y + PLACEMENT_GAP_PX;
  const fitsAbove = above >= PLACEMENT_MARGIN_PX;
  const fitsBelow = below + card.height <= container.height - PLACEMENT_MARGIN_PX;
  const isAbove = side === "above" ? fitsAbove || !fitsBelow : !fitsBelow;
  return { x: Math.round(x), y: Math.round(isAbove ? Math.max(PLACEMENT_MARGIN_PX, above) : below) };
}

/** Keeps an element of the page beside a point of the window. Its style sheet reads the place from two variables. */
export function useAnchoredPlacement(
  name: keyof typeof ANCHOR_PLACEMENTS,
  { x, y }: Point,
): { ref: RefObject<HTMLDivElement | null>; style: CSSProperties | undefined } {
  const ref = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<Point | null>(null);
  const placement = ANCHOR_PLACEMENTS[name];

  useLayoutEffect(() => {
    const element = ref.current;
    const container = element?.offsetParent;
    if (!element || !container) return;
    const update = () => {
      const { left, top, width, height } = container.getBoundingClientRect();
      const card = { width: element.offsetWidth, height: element.offsetHeight };
      const next = placeBeside({ x: x - left, y: y - top }, card, { width, height }, placement.side);
      clientLogger.info(placement.log, { point: { x, y }, card, container: container.className, ...next });
      // Inside the container it scrolls with the text, and begins beside a scrollbar on the left.
      setPlace({ x: next.x - container.clientLeft, y: next.y + container.scrollTop });
    };
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [x, y, placement]);

  return { ref, style: place ? cssVars({ [placement.x]: `${place.x}px`, [placement.y]: `${place.y}px` }) : undefined };
}

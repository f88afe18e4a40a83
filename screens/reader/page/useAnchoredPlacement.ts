import { type RefObject, useLayoutEffect, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import type { Point, Size } from "#design/interaction/placePopover.ts";

/** The distance between a card and the middle of a line. Higher boxes have as much room around them. */
const PLACEMENT_GAP_PX = 18;
const HALF_LINE_PX = 13;
const PLACEMENT_MARGIN_PX = 12;

const ANCHOR_PLACEMENTS = {
  wordCard: { side: "below", x: "--el-pop-x", y: "--el-pop-y", log: "[useWordCardAnchor] place" },
  inkPad: { side: "below", x: "--el-ink-pad-x", y: "--el-ink-pad-y", log: "[ink] place pad" },
  recallAnswer: { side: "below", x: "--recall-x", y: "--recall-y", log: "[recall] place pad" },
  // The bar of the chapters' editor lies above the page's first lines.
  stageBar: { side: "below", x: "--el-sel-x", y: "--el-sel-y", log: "[useSelectionBarAnchor] place" },
  selectionBar: { side: "above", x: "--el-sel-x", y: "--el-sel-y", log: "[useSelectionBarAnchor] place" },
} as const;

const SIDES = ["above", "below", "right", "left"] as const;
type Side = (typeof SIDES)[number];

/**
 * The top left corner of a card beside a box, both within the container: on the wished side, or else on the first one with
 * room, so that it hides the box only where there is no room at all.
 */
export function placeBeside(box: Rect, card: Size, container: Size, wished: Side): Point & { side: Side } {
  const rightmost = Math.max(PLACEMENT_MARGIN_PX, container.width - card.width - PLACEMENT_MARGIN_PX);
  const lowest = Math.max(PLACEMENT_MARGIN_PX, container.height - card.height - PLACEMENT_MARGIN_PX);
  const middle = { x: box.x + box.w / 2, y: box.y + box.h / 2 };
  const within = (value: number, most: number) => Math.max(PLACEMENT_MARGIN_PX, Math.min(value, most));
  const x = within(middle.x - card.width / 2, rightmost);
  const y = within(middle.y - card.height / 2, lowest);
  const gap = PLACEMENT_GAP_PX + Math.max(0, box.h / 2 - HALF_LINE_PX);
  const places: Record<Side, Point> = {
    above: { x, y: middle.y - gap - card.height },
    below: { x, y: middle.y + gap },
    right: { x: box.x + box.w + PLACEMENT_GAP_PX, y },
    left: { x: box.x - PLACEMENT_GAP_PX - card.width, y },
  };
  const isInside = (place: Point) => place.x === within(place.x, rightmost) && place.y === within(place.y, lowest);
  const side = [wished, ...SIDES].find((it) => isInside(places[it]));
  const place = side ? places[side] : { x, y: within(places.above.y, lowest) };
  return { x: Math.round(place.x), y: Math.round(place.y), side: side ?? wished };
}

/** Keeps an element of the page beside a box of the window. Its style sheet reads the place from two variables. */
export function useAnchoredPlacement(
  name: keyof typeof ANCHOR_PLACEMENTS,
  { x, y, w, h }: Rect,
): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  const placement = ANCHOR_PLACEMENTS[name];

  useLayoutEffect(() => {
    const element = ref.current;
    const container = element?.offsetParent;
    if (!element || !container) return;
    // A card that grows or shrinks stays on its side while it can.
    let { side }: { side: Side } = placement;
    // Written at once: drawn anew with the next state, a card that grows would be seen in its old place first.
    const update = () => {
      const { left, top, width, height } = container.getBoundingClientRect();
      // The reader's style sheet knows what an open panel takes of the page.
      const covered = Number.parseFloat(getComputedStyle(element).getPropertyValue("--covered")) || 0;
      const room = { width: width - covered, height };
      const card = { width: element.offsetWidth, height: element.offsetHeight };
      const next = placeBeside({ x: x - left, y: y - top, w, h }, card, room, side);
      side = next.side;
      clientLogger.info(placement.log, { anchor: { x, y, w, h }, card, container: container.className, ...next });
      // Inside the container it scrolls with the text, and begins beside a scrollbar on the left.
      element.style.setProperty(placement.x, `${next.x - container.clientLeft}px`);
      element.style.setProperty(placement.y, `${next.y + container.scrollTop}px`);
    };
    update();
    const observer = new ResizeObserver(update);
    observer.observe(element);
    return () => observer.disconnect();
  }, [x, y, w, h, placement]);

  return ref;
}

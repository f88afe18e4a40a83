import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { onLeaving } from "./outsidePress.ts";
import { type Placement, type Point, placePopover, viewportSize } from "./placePopover.ts";

/** The press that opens a popover is still under way when it appears. */
const OPENING_PRESS_MS = 100;

export interface PopoverPlacement {
  popoverRef: RefObject<HTMLDivElement | null>;
  adjustedPos: Point;
  flipped: boolean;
}

export function usePopoverPlacement({ x, y }: Point, onDismiss: () => void): PopoverPlacement {
  const popoverRef = useRef<HTMLDivElement>(null);
  const [placement, setPlacement] = useState<Placement>({ x, y, flipped: false });

  // Measured before the browser paints, so the popover is never seen at its first guess, and again when it grows.
  useLayoutEffect(() => {
    const popover = popoverRef.current;
    if (popover === null) return;
    const place = () => {
      const size = { width: popover.offsetWidth, height: popover.offsetHeight };
      setPlacement(placePopover({ x, y }, size, viewportSize()));
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(popover);
    return () => observer.disconnect();
  }, [x, y]);

  useEffect(() => {
    let remove: (() => void) | undefined;
    const timer = setTimeout(() => {
      remove = onLeaving(popoverRef, onDismiss);
    }, OPENING_PRESS_MS);
    return () => {
      clearTimeout(timer);
      remove?.();
    };
  }, [onDismiss]);

  return { popoverRef, adjustedPos: { x: placement.x, y: placement.y }, flipped: placement.flipped };
}

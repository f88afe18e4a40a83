import { useEffect } from "react";
import { useLatest } from "./useLatest.ts";

/** A button that lies over the text leaves swipes to the page. */
const OWN_GESTURES = "[data-interactive]:not([data-word]), button:not([data-swipes]), a";
/** Near the screen's edges the system has gestures of its own: a swipe there has to be meant. */
const EDGE_PX = 24;

export interface SwipeOptions {
  onSwipeLeft?: () => void;
  onSwipeRight?: () => void;
  /** How far a swipe has to go, in px. */
  threshold?: number;
}

export function hasOwnGesture(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(OWN_GESTURES) !== null;
}

function selectsText(): boolean {
  const selection = document.getSelection();
  return selection !== null && !selection.isCollapsed && selection.toString().trim() !== "";
}

export function useSwipe(
  element: HTMLElement | null,
  { onSwipeLeft, onSwipeRight, threshold = 50 }: SwipeOptions,
): void {
  const latest = useLatest({ onSwipeLeft, onSwipeRight, threshold });
  useEffect(() => {
    if (element === null) return;
    let start: { x: number; y: number } | null = null;

    const handleStart = (event: TouchEvent) => {
      const [touch, second] = event.touches;
      // Two fingers are no swipe, whichever is lifted first.
      start = hasOwnGesture(event.target) || !touch || second ? null : { x: touch.clientX, y: touch.clientY };
    };
    const handleEnd = (event: TouchEvent) => {
      const from = start;
      start = null;
      const touch = event.changedTouches[0];
      if (from === null || touch === undefined || selectsText()) return;
      const atEdge = from.x <= EDGE_PX || from.x >= window.innerWidth - EDGE_PX;
      const dx = touch.clientX - from.x;
      const needed = latest.current.threshold * (atEdge ? 2 : 1);
      if (Math.abs(dx) < needed || Math.abs(dx) < Math.abs(touch.clientY - from.y)) return;
      if (dx < 0) latest.current.onSwipeLeft?.();
      else latest.current.onSwipeRight?.();
    };

    element.addEventListener("touchstart", handleStart, { passive: true });
    element.addEventListener("touchend", handleEnd, { passive: true });
    return () => {
      element.removeEventListener("touchstart", handleStart);
      element.removeEventListener("touchend", handleEnd);
    };
  }, [element, latest]);
}

/*
 * Holds the position and size of a window that the mouse moves and resizes. Both kinds of drag
 * hand their move handler to `startPointerDrag` and share the `active` flag, which it sets on the
 * press and clears on release.
 */
import { type MouseEvent, useRef, useState } from "react";
import type { Point } from "./placePopover.ts";
import { startPointerDrag } from "./startPointerDrag.ts";

export interface WindowSize {
  w: number;
  h: number;
}

export interface FloatingWindowOptions {
  initialPos: Point;
  initialSize: WindowSize;
  minSize: WindowSize;
  /** How much of the window stays on screen at the right and at the bottom edge, in px. */
  keepVisible?: { right: number; bottom: number };
}

export interface FloatingWindow {
  pos: Point;
  size: WindowSize;
  setSize: (size: WindowSize) => void;
  onDragStart: (press: MouseEvent, from?: Point) => void;
  onResizeStart: (press: MouseEvent, from?: Point) => void;
}

/**
 * Zero wins over `max`: in a viewport 80 px wide with 100 px to keep visible, `max` is -20 and the
 * result 0.
 */
const clamp = (value: number, max: number) => Math.max(0, Math.min(value, max));

export function useFloatingWindow({
  initialPos,
  initialSize,
  minSize,
  keepVisible = { right: 100, bottom: 40 },
}: FloatingWindowOptions): FloatingWindow {
  const [pos, setPos] = useState(initialPos);
  const [size, setSize] = useState(initialSize);
  const active = useRef(false);

  return {
    pos,
    size,
    setSize,
    onDragStart: (press, from = pos) => {
      setPos(from);
      // Keeps the grip under the pointer: pressed at 130 with the window at 100, the offset is 30,
      // so a move to 150 puts the window at 120.
      const offset = { x: press.clientX - from.x, y: press.clientY - from.y };
      startPointerDrag(press, active, (event) => {
        if (!active.current) return;
        setPos({
          x: clamp(event.clientX - offset.x, window.innerWidth - keepVisible.right),
          y: clamp(event.clientY - offset.y, window.innerHeight - keepVisible.bottom),
        });
      });
    },
    onResizeStart: (press, from = pos) => {
      // A drag handler around the resize handle would otherwise move the window as well.
      press.stopPropagation();
      setPos(from);
      startPointerDrag(
        press,
        active,
        (event) => {
          if (!active.current) return;
          setSize({ w: Math.max(minSize.w, event.clientX - from.x), h: Math.max(minSize.h, event.clientY - from.y) });
        },
        "nwse-resize",
      );
    },
  };
}

import { type PointerEvent, useEffect, useRef } from "react";
import { useLatest } from "./useLatest.ts";

export interface LongPressOptions {
  onLongPress: (press: globalThis.PointerEvent) => void;
  /** How long the press lasts, in ms. */
  threshold?: number;
  /** How far the pointer may wander, in px. */
  moveTolerance?: number;
  enabled?: boolean;
}

export interface LongPress {
  handlers: Record<
    "onPointerDown" | "onPointerMove" | "onPointerUp" | "onPointerCancel",
    (event: PointerEvent) => void
  >;
  /** Whether the press that just ended was a long one: the click that follows it is then none. */
  didFire: () => boolean;
  reset: () => void;
}

export function useLongPress({
  onLongPress,
  threshold = 500,
  moveTolerance = 10,
  enabled = true,
}: LongPressOptions): LongPress {
  const latest = useLatest(onLongPress);
  const press = useRef<{ x: number; y: number; timer: ReturnType<typeof setTimeout> } | null>(null);
  const fired = useRef(false);

  const forget = () => {
    clearTimeout(press.current?.timer);
    press.current = null;
  };
  useEffect(() => () => clearTimeout(press.current?.timer), []);

  return {
    handlers: {
      onPointerDown: (event) => {
        if (!enabled || (event.pointerType === "mouse" && event.button !== 0)) return;
        forget();
        fired.current = false;
        const native = event.nativeEvent;
        const timer = setTimeout(() => {
          fired.current = true;
          // Not every device can vibrate, and some refuse.
          try {
            navigator.vibrate?.(10);
          } catch {}
          latest.current(native);
        }, threshold);
        press.current = { x: event.clientX, y: event.clientY, timer };
      },
      onPointerMove: (event) => {
        const from = press.current;
        if (from && Math.hypot(event.clientX - from.x, event.clientY - from.y) > moveTolerance) forget();
      },
      onPointerUp: forget,
      onPointerCancel: forget,
    },
    didFire: () => fired.current,
    reset: () => {
      fired.current = false;
    },
  };
}

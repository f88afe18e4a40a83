import { flushSync } from "react-dom";

export interface FrameDrawer<Value> {
  show(value: Value): void;
  /** Ends the drawing. A value that isn't drawn yet never will be. */
  stop(): void;
}

/** Draws the newest value with the next frame, however many have come before it. */
export function frameDrawer<Value>(draw: (value: Value) => void): FrameDrawer<Value> {
  let frame: number | undefined;
  let newest: Value;
  return {
    show(value) {
      newest = value;
      frame ??= requestAnimationFrame(() => {
        frame = undefined;
        // Left to itself, React would draw one frame later.
        flushSync(() => draw(newest));
      });
    },
    stop() {
      if (frame !== undefined) cancelAnimationFrame(frame);
    },
  };
}

import { type RefObject, useEffect, useState } from "react";

/** No window gets smaller by so much at once, with the same width, but for a keyboard on the screen. */
const SOFT_KEYBOARD_MIN_DROP_PX = 150;

/** Whether a keyboard on the screen takes the room of `bar`, unless it is there to type into the bar itself. */
export function useSoftKeyboardOpen(bar: RefObject<HTMLElement | null>): boolean {
  const [isHidden, setHidden] = useState(false);
  useEffect(() => {
    /** The greatest height of the window at each width. */
    const heights = new Map<number, number>();
    let wasUp = false;
    const measure = () => {
      const { innerWidth, innerHeight } = window;
      const height = Math.max(heights.get(innerWidth) ?? 0, innerHeight);
      heights.set(innerWidth, height);
      const isUp = innerHeight < height - SOFT_KEYBOARD_MIN_DROP_PX;
      if (isUp === wasUp) return;
      wasUp = isUp;
      // Without a field to type into, somebody has made the window smaller.
      const field = document.activeElement?.closest("input, textarea, [contenteditable]");
      setHidden(isUp && !!field && !bar.current?.contains(field));
    };
    measure();
    window.addEventListener("resize", measure);
    return () => window.removeEventListener("resize", measure);
  }, [bar]);
  return isHidden;
}

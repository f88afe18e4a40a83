import type { CSSProperties } from "react";
import { cssVars } from "../foundations/markup.ts";

/** A line box of the page's text, in px, counted from the ink layer's corner. */
export interface InkRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The style variables that place an element of the class `ink-at`. */
export function inkRectVars({ x, y, w, h }: InkRect): CSSProperties {
  return cssVars({ "--ink-x": `${x}px`, "--ink-y": `${y}px`, "--ink-w": `${w}px`, "--ink-h": `${h}px` });
}

/** A key for one line of a mark, as no two of them begin at the same point. */
export function inkRectKey({ x, y }: InkRect): string {
  return `${x} ${y}`;
}

/** For the button on each line of a mark: the first one is enough for the keyboard and for those who hear the page. */
export function onlyFirst(line: number) {
  return line === 0 ? {} : ({ tabIndex: -1, "aria-hidden": true } as const);
}

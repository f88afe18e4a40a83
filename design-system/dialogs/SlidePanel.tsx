import type { ReactNode } from "react";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";

export interface SlidePanelProps {
  position?: "left" | "right";
  /** Whether the panel has the ground, the hairline and the shadow of a card. */
  chrome?: boolean;
  testId?: string;
  className?: string;
  children?: ReactNode;
}

export function SlidePanel({ position = "right", chrome = true, testId, className, children }: SlidePanelProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the clicks of its buttons from what lies under it
    // biome-ignore lint/a11y/useKeyWithClickEvents: there is nothing here for a key to do
    <div
      data-testid="slide-panel"
      data-interactive=""
      data-side={position}
      data-chrome={flagAttr(chrome)}
      data-instance={testId}
      className={mergeClassNames("slide-panel slide-panel--default-width", `slide-in-from-${position}-full`, className)}
      onClick={(event) => event.stopPropagation()}
    >
      {children}
    </div>
  );
}

/*
 * Wraps its children in a div and hands its box to the stylesheet as CSS variables; moving and
 * resizing happen elsewhere.
 */
import type { ReactNode } from "react";
import { cssVars, mergeClassNames } from "../foundations/markup.ts";

export interface DragLayerProps {
  box?: { x: number; y: number; w: number; h: number };
  className?: string;
  children?: ReactNode;
}

/**
 * Only a missing value becomes "auto"; a 0 is a real coordinate and gives "0px".
 */
const px = (value: number | undefined) => (value === undefined ? "auto" : `${value}px`);

/** A floating window at the box that `useFloatingWindow` keeps. */
export function DragLayer({ box, className, children }: DragLayerProps) {
  return (
    <div
      data-testid="drag-layer"
      data-interactive=""
      className={mergeClassNames("drag-layer", className)}
      style={cssVars({
        "--drag-x": px(box?.x),
        "--drag-y": px(box?.y),
        "--drag-w": px(box?.w),
        "--drag-h": px(box?.h),
      })}
    >
      {children}
    </div>
  );
}

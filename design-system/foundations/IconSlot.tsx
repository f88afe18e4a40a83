/*
 * Wraps an icon in a span and hands its edge length to the stylesheet as a custom property: 20
 * becomes "20px".
 */
import type { ReactNode } from "react";
import { cssVars } from "./markup.ts";

export interface IconSlotProps {
  /** Edge length in px. */
  size: number;
  className?: string;
  children?: ReactNode;
}

export function IconSlot({ size, className, children }: IconSlotProps) {
  return (
    <span
      data-testid="icon-slot"
      data-icon-slot=""
      className={className}
      style={cssVars({ "--icon-slot-size": `${size}px` })}
    >
      {children}
    </span>
  );
}

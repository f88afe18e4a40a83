import type { ReactNode } from "react";
import { usePaper } from "#design/foundations/PaperContext.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { ShelfToolbar, type ShelfToolbarProps } from "#design/shelf/ShelfToolbar.tsx";

interface TabHeaderProps extends Omit<ShelfToolbarProps, "compact" | "paper" | "edge" | "children"> {
  /** Heard, not seen: the tab says it already. */
  title: string;
  /** Further filters. */
  children?: ReactNode;
}

/** The toolbar of a tab of Home. */
export function TabHeader({ title, children, ...toolbar }: TabHeaderProps) {
  return (
    <ShelfToolbar {...toolbar} compact={useCompact()} paper={usePaper()} edge="page">
      <h2 className="sr-only">{title}</h2>
      {children}
    </ShelfToolbar>
  );
}

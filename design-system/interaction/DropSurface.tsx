import type { ComponentProps } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { useCompactAttr } from "../foundations/sizeClass.ts";

export interface DropSurfaceProps extends ComponentProps<"div"> {
  /** Whether a file is being dragged over the surface. */
  active?: boolean;
  /** Whether a file is chosen. */
  file?: boolean;
}

export function DropSurface({ active, file, children, ...rest }: DropSurfaceProps) {
  return (
    <div
      {...rest}
      data-testid="drop-surface"
      className="drop-surface"
      data-active={active ? "true" : undefined}
      data-file={flagAttr(file)}
      data-compact={useCompactAttr()}
    >
      {children}
    </div>
  );
}

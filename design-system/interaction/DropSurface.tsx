import type { ComponentProps } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { useCompactAttr } from "../foundations/sizeClass.ts";

export interface DropSurfaceProps extends ComponentProps<"div"> {
  /** A file is being dragged over it. */
  active?: boolean;
  /** A file is chosen. */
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

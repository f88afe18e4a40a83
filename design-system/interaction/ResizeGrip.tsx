import type { MouseEvent } from "react";

/** The corner that a floating window is resized by. */
export function ResizeGrip({ onResizeStart }: { onResizeStart: (event: MouseEvent) => void }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: pulling a corner is a matter of the mouse
    <div data-testid="resize-grip" className="resize-grip" onMouseDown={onResizeStart}>
      <svg viewBox="0 0 12 12" width="12" height="12" aria-hidden="true">
        <path
          d="M10 2L2 10M10 6L6 10M10 10L10 10"
          fill="none"
          stroke="currentColor"
          strokeWidth="1.5"
          strokeLinecap="round"
        />
      </svg>
    </div>
  );
}

import type { MouseEvent, ReactNode } from "react";
import { IconSlot } from "../foundations/IconSlot.tsx";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";
import { useCompactAttr } from "../foundations/sizeClass.ts";

/**
 * A press would take the selection away before the click that is about it. A tap sends the same event; its touch must
 * not be prevented, since then no click would follow.
 */
function keepSelection(event: MouseEvent): void {
  event.preventDefault();
}

export function SelectionToolbar({ children }: { children?: ReactNode }) {
  return (
    <div
      data-testid="selection-toolbar"
      className="selection-toolbar"
      data-paper={usePaper()}
      data-variant="joined"
      data-compact={useCompactAttr()}
      data-interactive=""
      role="toolbar"
      onMouseDown={keepSelection}
    >
      {children}
    </div>
  );
}

export interface SelectionToolbarButtonProps {
  testId?: string;
  tone?: "accent" | "plain";
  /** A name of the icon set. */
  icon?: string;
  label: string;
  onClick?: () => void;
  disabled?: boolean;
  /** Draws a thin rule on the button's left. */
  divided?: boolean;
  /** Shows the button's icon alone. */
  small?: boolean;
}

export function SelectionToolbarButton({
  testId,
  tone,
  icon,
  label,
  onClick,
  disabled,
  divided,
  small,
}: SelectionToolbarButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="selection-toolbar-btn corvane-ia"
      data-tone={tone}
      data-primary={flagAttr(tone === "accent")}
      data-divided={flagAttr(divided)}
      disabled={disabled}
      title={small ? label : undefined}
      aria-label={small ? label : undefined}
      onMouseDown={keepSelection}
      onClick={onClick}
    >
      <span className={SKELETON_HOST_CLASS}>
        <IconSlot size={14}>
          <SelectionToolbarGlyph icon={icon} />
        </IconSlot>
      </span>
      {!small && label}
    </button>
  );
}

export function SelectionToolbarGlyph({ icon = "circle" }: { icon?: string }) {
  return (
    <span className="selection-toolbar-glyph" aria-hidden="true" style={cssVars({ "--sel-icon": iconCssUrl(icon) })} />
  );
}

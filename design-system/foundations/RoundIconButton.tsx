/*
 * Draws a button that has only an icon, passed to the stylesheet as a custom property, so
 * ariaLabel is what names it. Its states are written as attributes for styling and, where they
 * matter to a screen reader, as aria attributes too.
 */
import type { MouseEventHandler } from "react";
import { cssUrl, cssVars, flagAttr, mergeClassNames } from "./markup.ts";
import { usePaper } from "./PaperContext.ts";

export interface RoundIconButtonProps {
  iconUrl: string;
  onClick?: MouseEventHandler;
  size?: "tap" | "touch";
  /**
   * Left out, the button is no toggle; false announces a toggle that is not pressed.
   */
  active?: boolean;
  disabled?: boolean;
  /**
   * Drops the click handler but doesn't disable the button, so it can keep the focus while work is
   * under way.
   */
  busy?: boolean;
  ariaLabel: string;
  title?: string;
  testId?: string;
  tourKey?: string;
  className?: string;
  menuTrigger?: boolean;
  /** Whether the next press takes back what this one does. */
  turns?: boolean;
}

export function RoundIconButton({
  iconUrl,
  onClick,
  size,
  active,
  disabled,
  busy,
  ariaLabel,
  title,
  testId,
  tourKey,
  className,
  menuTrigger,
  turns,
}: RoundIconButtonProps) {
  return (
    <button
      type="button"
      data-testid="round-icon-button"
      data-instance={testId}
      data-tour-target={tourKey}
      data-box={size}
      data-icon="tool"
      data-on={flagAttr(active)}
      data-active={flagAttr(active)}
      data-menu-trigger={flagAttr(menuTrigger)}
      data-once={flagAttr(turns)}
      data-paper={usePaper()}
      className={mergeClassNames("round-icon-button corvane-ia corvane-ia-icon", className)}
      aria-label={ariaLabel}
      aria-pressed={active}
      aria-busy={busy || undefined}
      title={title}
      disabled={disabled}
      style={cssVars({ "--rib-icon": cssUrl(iconUrl) })}
      onClick={busy ? undefined : onClick}
    />
  );
}

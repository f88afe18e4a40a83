/*
 * Draws the head of a drawer: a title, an optional count and up to two icon buttons, for an action
 * and for closing. The heading's id comes from DialogTitleContext, which links it to the
 * surrounding dialog, and the paper prop is settled through usePaperOr. Presses go straight to the
 * caller's callbacks.
 */
import { useContext } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssUrl, cssVars, mergeClassNames } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";
import { DialogTitleContext } from "./dialogTitle.ts";

export interface DrawerHeaderProps {
  title: string;
  count?: number | string;
  variant?: "display" | "label";
  actionIconUrl?: string;
  actionTitle?: string;
  onAction?: () => void;
  onClose?: () => void;
  closeTestId?: string;
  closeLabel?: string;
  actionTestId?: string;
  className?: string;
  edge?: "drawer" | "bar" | "part" | "";
  paper?: string;
}

/**
 * The action button depends on its icon, not on onAction; the close button depends on onClose.
 * Both have no text, so their aria-label is their only name, and actionTitle should come with
 * actionIconUrl. A count of 0 is left out: the ternary gives null, where && would print the 0. An
 * empty edge leaves the attribute off, like a missing one.
 */
export function DrawerHeader({
  title,
  count,
  variant = "display",
  actionIconUrl,
  actionTitle,
  onAction,
  onClose,
  closeTestId = "drawer-header-close",
  closeLabel = "Close",
  actionTestId = "drawer-header-action",
  className,
  edge,
  paper,
}: DrawerHeaderProps) {
  return (
    <header
      data-testid="drawer-header"
      className={mergeClassNames("drawer-header", className)}
      data-edge={edge || undefined}
      data-paper={usePaperOr(paper)}
    >
      <h2 className="drawer-header-title" data-variant={variant} id={useContext(DialogTitleContext)}>
        {title}
      </h2>
      {count ? (
        <span className="u-tag" data-ink="">
          {count}
        </span>
      ) : null}
      {actionIconUrl && (
        <button
          type="button"
          data-testid={actionTestId}
          className="drawer-header-button corvane-ia corvane-hit"
          title={actionTitle}
          aria-label={actionTitle}
          style={cssVars({ "--dh-icon": cssUrl(actionIconUrl) })}
          data-once=""
          onClick={onAction}
        />
      )}
      {onClose && (
        <button
          type="button"
          data-testid={closeTestId}
          className="drawer-header-button corvane-ia corvane-hit"
          aria-label={closeLabel}
          style={cssVars({ "--dh-icon": iconCssUrl("x") })}
          onClick={onClose}
        />
      )}
    </header>
  );
}

/*
 * Draws a centred message for a page or panel with nothing to show: an optional picture, a title,
 * an optional text, any children, and a button when it has a label. Further div attributes pass
 * through to the outer element.
 */
import type { ComponentProps } from "react";
import { Button } from "../foundations/Button.tsx";
import { cssVars, flagAttr, mergeClassNames, mergeDefaults } from "../foundations/markup.ts";

/**
 * Not a default: a caller who wants the mark must pass a source as markSrc.
 */
export const BRAND_MARK_SRC = "/brand/mark.png";
const MARK_PX = 92;

/**
 * The div's own title, an optional tooltip, is taken out so that title can be the required
 * heading.
 */
export interface EmptyStateProps extends Omit<ComponentProps<"div">, "title"> {
  title: string;
  body?: string;
  cta?: string;
  onCta?: () => void;
  paper?: "light" | "night";
  size?: "sm" | "md" | "lg";
  /** Fills its parent's height. */
  fill?: boolean;
  drop?: "shelf-app" | "shelf-web" | "vocab-tab";
  markSrc?: string;
}

const DEFAULTS = { paper: "light", size: "md" } as const;

/**
 * The remaining props are spread last, so a caller's data-testid replaces the fixed one, while
 * className is merged instead.
 */
export function EmptyState(props: EmptyStateProps) {
  const { title, body, cta, onCta, paper, size, fill, drop, markSrc, className, children, ...rest } = mergeDefaults(
    props,
    DEFAULTS,
  );
  return (
    <div
      data-testid="empty-state"
      className={mergeClassNames("corvane-es", className)}
      data-paper={paper}
      data-size={size}
      data-fill={flagAttr(fill)}
      data-drop={drop}
      {...rest}
    >
      <div className="corvane-es-column">
        {markSrc && (
          <img
            data-testid="empty-state-mark"
            className="corvane-es-mark"
            src={markSrc}
            alt=""
            aria-hidden="true"
            style={cssVars({ "--es-mark": `${MARK_PX}px` })}
          />
        )}
        <h2 className="corvane-es-title">{title}</h2>
        {body && <p className="corvane-es-body">{body}</p>}
        {children}
        {cta && (
          <Button variant="primary" size="md" data-testid="empty-state-cta" onClick={onCta}>
            {cta}
          </Button>
        )}
      </div>
    </div>
  );
}

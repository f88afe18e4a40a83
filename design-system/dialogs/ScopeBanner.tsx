/*
 * Shows a label above the title of what it refers to, with an optional button beside them that
 * runs the caller's handler. It keeps no state, so a late title arrives as a new prop.
 */
import { mergeClassNames } from "../foundations/markup.ts";

export interface ScopeBannerProps {
  label: string;
  /** Left out while it is not yet known. */
  title?: string;
  /** The language of the title. */
  language?: string;
  action?: { label: string; onClick: () => void; testId?: string };
  /**
   * Goes into data-instance, since data-testid is the same for each banner.
   */
  testId?: string;
  titleTestId?: string;
  className?: string;
}

/**
 * Only a missing title becomes "…"; an empty string passes through ?? and leaves the line empty.
 */
export function ScopeBanner({ label, title, language, action, testId, titleTestId, className }: ScopeBannerProps) {
  return (
    <div data-testid="scope-banner" data-instance={testId} className={mergeClassNames("scope-banner", className)}>
      <div className="scope-banner-text">
        <p className="u-label-sm">{label}</p>
        <p className="scope-banner-title" data-testid={titleTestId} title={title} lang={language}>
          {title ?? "…"}
        </p>
      </div>
      {action && (
        <button
          type="button"
          data-testid={action.testId}
          className="scope-banner-action corvane-ia"
          onClick={action.onClick}
        >
          {action.label}
        </button>
      )}
    </div>
  );
}

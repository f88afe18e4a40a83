/*
 * Lays out one setting as a row, with its label and optional hint on one side and the controls
 * passed as children in the body. The outer element is a group named by the label, so the controls
 * inside share that name as their context. Layout choices are only written out as data attributes
 * and a custom property, which leaves the effect to the stylesheet.
 */
import { type ReactNode, useId } from "react";
import { cssVars, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface SettingsFieldProps {
  label: string;
  hint?: string;
  children?: ReactNode;
  separated?: boolean;
  testId?: string;
  className?: string;
  layout?: "grid";
  stack?: string;
  /** Width of the label's column in px. */
  labelWidth?: number;
}

export function SettingsField({
  label,
  hint,
  children,
  separated,
  testId,
  className,
  layout,
  stack,
  labelWidth,
}: SettingsFieldProps) {
  // Generated per instance, so several fields with the same label on one page still point at their
  // own text.
  const labelId = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row
    <div
      data-testid="settings-field"
      data-instance={testId}
      data-separated={separated ? "true" : undefined}
      className={mergeClassNames("settings-field", className)}
      role="group"
      aria-labelledby={labelId}
    >
      <div
        className="settings-field-row"
        data-paper={usePaper()}
        data-layout={layout}
        data-stack={stack}
        style={cssVars({ "--label-w": labelWidth === undefined ? undefined : `${labelWidth}px` })}
      >
        <div className="settings-field-legend">
          <span id={labelId} className="settings-field-label">
            {label}
          </span>
          {hint && <p className="settings-field-hint">{hint}</p>}
        </div>
        <div className="settings-field-body">{children}</div>
      </div>
    </div>
  );
}

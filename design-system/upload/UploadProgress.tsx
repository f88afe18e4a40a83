/*
 * Draws two kinds of bar, both filled through a CSS variable: upload progress with a spinner and
 * text, announced to screen readers, and a bare meter hidden from them. The caller supplies the
 * percentage and the words separately.
 */
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, mergeClassNames } from "../foundations/markup.ts";

export interface UploadProgressProps {
  /**
   * Shown above the bar and also its accessible name.
   */
  label: string;
  /**
   * Without it, its paragraph is still rendered, empty.
   */
  warning?: string;
  /** From 0 to 100. */
  percent: number;
  instance?: string;
}

/**
 * The percentage is used twice: 45 becomes "45%" for the fill and 45 for `aria-valuenow`. It isn't
 * clamped here, so the caller keeps it within range.
 */
export function UploadProgress({ label, warning, percent, instance }: UploadProgressProps) {
  return (
    <div
      data-testid="upload-progress"
      className="upload-progress"
      data-instance={instance}
      style={cssVars({ "--upload-progress": `${percent}%` })}
    >
      <p className="upload-progress-label">
        <span className="upload-spinner" aria-hidden="true" style={cssVars({ "--icon": iconCssUrl("loader") })} />
        {label}
      </p>
      <div
        className="upload-progress-track"
        role="progressbar"
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
      >
        <div className="upload-progress-fill" />
      </div>
      <p className="upload-progress-warning">{warning}</p>
    </div>
  );
}

export interface MeterProps {
  /** From 0 to 100. */
  percent: number;
  trackClass?: string;
  fillClass?: string;
}

/** A bar in the look of its owner, who says in words what it shows. */
export function Meter({ percent, trackClass, fillClass }: MeterProps) {
  return (
    <div
      data-testid="meter"
      className={mergeClassNames("meter", trackClass)}
      aria-hidden="true"
      style={cssVars({ "--meter": `${percent}%` })}
    >
      <div className={mergeClassNames("meter-fill", fillClass)} />
    </div>
  );
}

/*
 * Draws two text fields that hold no text themselves: the caller passes the value down, each edit
 * goes out through its change handler, and the input shows the new text once the caller passes it
 * back. In both, a generated id ties the label to the input. The key field adds masking, an icon,
 * a hint and buttons for paste and visibility, each of which appears only when its props are
 * given. The plain one always has a label and always shows its text.
 */
import { useId } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper, usePaperOr } from "../foundations/PaperContext.ts";

export interface KeyFieldProps {
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  /**
   * Without a label the placeholder becomes the input's aria-label, so a caller should give at
   * least one of the two.
   */
  label?: string;
  hint?: string;
  icon?: string;
  /**
   * The paste button needs both this and onPaste; either one alone draws nothing.
   */
  pasteLabel?: string;
  onPaste?: () => void;
  /** Whether the key can be read. */
  visible?: boolean;
  /**
   * Flips nothing in here: the caller must change visible in response. Without it there is no eye
   * button, though visible still decides between dots and text. That button is hidden from
   * assistive technology and skipped by the Tab key.
   */
  onToggleVisible?: () => void;
  variant?: "filled";
  /**
   * Lands on the input itself, so that tests can type into it; the wrapper keeps its own fixed
   * test id.
   */
  testId?: string;
  paper?: string;
}

/** Takes a secret, behind dots unless the caller shows it. */
export function KeyField({
  value,
  onChange,
  placeholder,
  label,
  hint,
  icon,
  pasteLabel,
  onPaste,
  visible,
  onToggleVisible,
  variant,
  testId,
  paper,
}: KeyFieldProps) {
  // Unique to each mounted field, so that several fields on a page don't send their labels to the
  // same input.
  const inputId = useId();
  return (
    <div data-testid="key-field" className="kf" data-paper={usePaperOr(paper)}>
      {label && (
        <label className="u-field-label" htmlFor={inputId}>
          {label}
        </label>
      )}
      <div className="kf-row">
        <div className="kf-field" data-filled={flagAttr(variant === "filled")}>
          {icon && <span className="kf-icon" aria-hidden="true" style={cssVars({ "--kf-icon": iconCssUrl(icon) })} />}
          <input
            id={inputId}
            type={visible ? "text" : "password"}
            data-testid={testId}
            className="kf-input"
            value={value}
            placeholder={placeholder}
            aria-label={label ? undefined : placeholder}
            spellCheck={false}
            autoComplete="off"
            onChange={(event) => onChange(event.target.value)}
          />
          {pasteLabel && onPaste && (
            <button type="button" className="kf-paste corvane-ia" onClick={onPaste}>
              {pasteLabel}
            </button>
          )}
        </div>
        {onToggleVisible && (
          <button
            type="button"
            className="kf-eye corvane-ia"
            data-off={flagAttr(visible)}
            aria-hidden="true"
            tabIndex={-1}
            onClick={onToggleVisible}
          />
        )}
      </div>
      {hint && (
        <div className="kf-hint">
          <span className="kf-lock" aria-hidden="true" />
          <span className="u-hint">{hint}</span>
        </div>
      )}
    </div>
  );
}

export interface PlainKeyFieldProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  testId?: string;
}

/** A field like that of a key, for what is no secret. */
export function PlainKeyField({ label, value, onChange, placeholder, testId }: PlainKeyFieldProps) {
  const inputId = useId();
  return (
    <div className="kf" data-paper={usePaper()}>
      <label className="kf-hint u-field-label" htmlFor={inputId}>
        {label}
      </label>
      <div className="kf-row">
        <input
          id={inputId}
          type="text"
          data-testid={testId}
          className="kf-input"
          value={value}
          placeholder={placeholder}
          spellCheck={false}
          onChange={(event) => onChange(event.target.value)}
        />
      </div>
    </div>
  );
}

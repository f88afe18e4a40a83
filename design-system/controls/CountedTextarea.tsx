/*
 * Draws a text area whose text the caller holds, with a counter that appears only as the text
 * nears its limit. Key presses go through one handler, which turns some into submit or cancel and
 * leaves the rest to the browser.
 */
import type { KeyboardEvent, Ref } from "react";
import { cssVars } from "../foundations/markup.ts";

export interface CountedTextareaProps {
  value: string;
  onChange: (value: string) => void;
  maxLength: number;
  placeholder?: string;
  onSubmit?: () => void;
  onCancel?: () => void;
  testId?: string;
  countTestId?: string;
  lines?: number;
  paperColor?: string;
  ruleColor?: string;
  ref?: Ref<HTMLTextAreaElement>;
}

/**
 * Share of `maxLength` that must be passed before the counter shows. With a limit of 100, 80
 * characters show nothing and 81 show 81/100.
 */
const COUNT_FROM = 0.8;

export function CountedTextarea({
  value,
  onChange,
  maxLength,
  placeholder,
  onSubmit,
  onCancel,
  testId,
  countTestId,
  lines,
  paperColor,
  ruleColor,
  ref,
}: CountedTextareaProps) {
  const handleKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it and must neither submit
    // nor cancel.
    if (event.nativeEvent.isComposing) return;
    // Plain Enter still starts a new line, and without `onSubmit` the key keeps its default.
    if (event.key === "Enter" && (event.metaKey || event.ctrlKey) && onSubmit) {
      event.preventDefault();
      onSubmit();
    } else if (event.key === "Escape" && onCancel) {
      event.preventDefault();
      onCancel();
    }
  };
  return (
    <div data-testid="counted-textarea" className="counted-textarea">
      <textarea
        ref={ref}
        data-testid={testId}
        className="counted-textarea-area"
        maxLength={maxLength}
        placeholder={placeholder}
        aria-label={placeholder}
        value={value}
        style={cssVars({ "--ct-lines": lines?.toString(), "--ct-paper": paperColor, "--ct-rule": ruleColor })}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={handleKeyDown}
      />
      {value.length > COUNT_FROM * maxLength && (
        <span
          data-testid={countTestId}
          className="counted-textarea-count"
          data-at-limit={value.length >= maxLength ? "true" : "false"}
        >
          {value.length}/{maxLength}
        </span>
      )}
    </div>
  );
}

/*
 * Lets the reader correct the text of a paragraph and shows a notice while pages are being laid
 * out again. `ParagraphFixEditor` switches the panel and the toast independently, so both, either
 * or neither can be on screen. The panel is fully controlled: typing calls `onTextChange`, and the
 * new text appears only once the parent passes it back as `text`. Saving, closing and quick fixes
 * are likewise just callbacks, so the parent decides when `fixing` ends.
 */
import type { KeyboardEvent } from "react";
import { cssUrl, cssVars, flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface QuickFix {
  label: string;
  /**
   * Zero is treated like no count, and no number is shown.
   */
  count?: number;
  go: () => void;
  /**
   * Also the React key, with the label as fallback, so among a panel's fixes these values must
   * differ.
   */
  testId?: string;
  quiet?: boolean;
}

export interface ParagraphFixPanelProps {
  /**
   * Used three times: as the visible title, as the name of the group and as the name of the text
   * field.
   */
  title: string;
  /** How the length of the text changed. */
  diff?: string;
  text: string;
  onTextChange: (text: string) => void;
  quickFixes?: readonly QuickFix[];
  footnote?: string;
  /**
   * Names the close button in the head as well as the cancel button in the foot, since both call
   * `onClose`.
   */
  cancelLabel: string;
  saveLabel: string;
  closeIconUrl?: string;
  onClose: () => void;
  onSave: () => void;
  /**
   * Escape calls this and not `onClose`, so without it the key does nothing in the panel.
   */
  onEscape?: () => void;
  className?: string;
}

export interface ParagraphFixEditorProps extends ParagraphFixPanelProps {
  fixing: boolean;
  repaginating: boolean;
  toastLabel?: string;
}

/**
 * The props left in `panel` are passed on whole, so a new panel prop needs no change here. When
 * `fixing` turns false the panel is unmounted, but the text isn't lost with it, as the parent
 * holds it.
 */
export function ParagraphFixEditor({ fixing, repaginating, toastLabel, ...panel }: ParagraphFixEditorProps) {
  return (
    <div className="u-contents" data-testid="paragraph-fix-editor">
      {fixing && <ParagraphFixPanel {...panel} />}
      {repaginating && <RepaginatingToast label={toastLabel} />}
    </div>
  );
}

export function ParagraphFixPanel({
  title,
  diff,
  text,
  onTextChange,
  quickFixes = [],
  footnote,
  cancelLabel,
  saveLabel,
  closeIconUrl,
  onClose,
  onSave,
  onEscape,
  className,
}: ParagraphFixPanelProps) {
  // Sits on the panel's outer element, so it hears Escape from the text field and from the buttons
  // alike. While a character is being composed, Escape belongs to the input method and must not
  // end the editing.
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key === "Escape" && !event.nativeEvent.isComposing) onEscape?.();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a column
    <div
      data-testid="paragraph-fix"
      className={mergeClassNames("el-fix", className)}
      data-paper={usePaper()}
      data-interactive=""
      role="group"
      aria-label={title}
      onKeyDown={handleKeyDown}
    >
      <span className="el-fix-spine" aria-hidden="true" />
      <div className="el-fix-head">
        <span className="el-fix-title">{title}</span>
        <span className="el-fix-diff">{diff}</span>
        <button
          type="button"
          data-testid="paragraph-fix-close"
          className="el-fix-close corvane-ia corvane-hit"
          aria-label={cancelLabel}
          onClick={onClose}
        >
          {closeIconUrl && <span className="el-fix-close-icon" style={cssVars({ "--icon": cssUrl(closeIconUrl) })} />}
        </button>
      </div>
      <textarea
        data-testid="paragraph-fix-textarea"
        className="el-fix-text"
        aria-label={title}
        value={text}
        onChange={(event) => onTextChange(event.target.value)}
      />
      {quickFixes.length > 0 && (
        <div className="el-fix-quick">
          {quickFixes.map((fix) => (
            <QuickFixButton key={fix.testId ?? fix.label} fix={fix} />
          ))}
        </div>
      )}
      <div className="el-fix-foot">
        <span className="el-fix-note">{footnote}</span>
        <button type="button" data-testid="paragraph-fix-cancel" className="el-fix-cancel corvane-ia" onClick={onClose}>
          {cancelLabel}
        </button>
        <button type="button" data-testid="paragraph-fix-save" className="el-fix-save corvane-ia" onClick={onSave}>
          {saveLabel}
        </button>
      </div>
    </div>
  );
}

/**
 * The count is chosen with a conditional because `fix.count && …` would print a bare "0" for a
 * count of zero.
 */
export function QuickFixButton({ fix }: { fix: QuickFix }) {
  return (
    <button
      type="button"
      data-testid={fix.testId}
      className="el-fix-quick-btn corvane-ia"
      data-quiet={flagAttr(fix.quiet)}
      onClick={fix.go}
    >
      {fix.label}
      {fix.count ? <span className="el-fix-quick-n">{fix.count}</span> : null}
    </button>
  );
}

export function RepaginatingToast({ label }: { label?: string }) {
  return (
    <div data-testid="repaginating-toast" className="el-fix-toast" data-paper={usePaper()} role="status">
      <span className="el-fix-toast-dot" aria-hidden="true" />
      {label}
    </div>
  );
}

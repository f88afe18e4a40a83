/*
 * Lays out the bottom row of a dialog: a cancel button and a main button, or the caller's content
 * in place of one or both. It keeps no state and only passes presses on.
 */
import type { ReactNode, Ref } from "react";
import { mergeClassNames } from "../foundations/markup.ts";

export interface DialogFooterProps {
  cancelLabel?: string;
  onCancel?: () => void;
  ctaLabel?: string;
  onCta?: () => void;
  ctaRef?: Ref<HTMLButtonElement>;
  ready?: boolean;
  compact?: boolean;
  /** Shown in the place of the button on the right, and of the other one as well where that has no label. */
  children?: ReactNode;
}

/**
 * Without children, the cancel button is drawn, and the main one if it has a label. With children,
 * the main button goes, so ctaRef stays unfilled, and cancel remains only if labelled. ready
 * disables the main button alone.
 */
export function DialogFooter({
  cancelLabel,
  onCancel,
  ctaLabel,
  onCta,
  ctaRef,
  ready = true,
  compact,
  children,
}: DialogFooterProps) {
  return (
    <div
      data-testid="dialog-footer"
      className={mergeClassNames("dialog-footer", { "dialog-footer--compact": compact })}
    >
      {(!children || cancelLabel) && (
        <button
          type="button"
          data-testid="upload-modal-close"
          className="dialog-footer-cancel corvane-ia"
          onClick={onCancel}
        >
          {cancelLabel}
        </button>
      )}
      {children && <div className="sc-host dialog-footer-host">{children}</div>}
      {!children && ctaLabel && (
        <button
          ref={ctaRef}
          type="button"
          data-testid="dialog-cta"
          className="dialog-footer-cta corvane-ia"
          disabled={!ready}
          onClick={onCta}
        >
          {ctaLabel}
        </button>
      )}
    </div>
  );
}

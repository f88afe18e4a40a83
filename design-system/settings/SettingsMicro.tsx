/*
 * Draws a single settings row whose parts each appear only when their prop is given, with children
 * placed last.
 */
import type { ReactNode } from "react";
import { IconSlot } from "../foundations/IconSlot.tsx";

export interface SettingsMicroProps {
  label?: string;
  /**
   * Sits inside the label's block, so a note without a label is not shown.
   */
  note?: string;
  /**
   * Checked against undefined and not for truthiness, so a value of 0 still gets its place.
   */
  value?: ReactNode;
  action?: string;
  actionIcon?: ReactNode;
  onAction?: () => void;
  children?: ReactNode;
}

/** A settings row of one line: what it is, its value, and what can be done about it. */
export function SettingsMicro({ label, note, value, action, actionIcon, onAction, children }: SettingsMicroProps) {
  return (
    <div data-testid="settings-micro" className="settings-row">
      {label && (
        <div className="settings-row-text">
          <span className="settings-row-label">{label}</span>
          {note && <span className="u-hint">{note}</span>}
        </div>
      )}
      {value !== undefined && <span className="settings-row-value">{value}</span>}
      {action && (
        <button type="button" className="settings-row-action corvane-ia" onClick={onAction}>
          {actionIcon && <IconSlot size={12}>{actionIcon}</IconSlot>}
          {action}
        </button>
      )}
      {children}
    </div>
  );
}

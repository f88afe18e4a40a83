/*
 * Draws the rows of a table of contents while it is edited, plus the heading, hint and scroll box
 * around them. The caller composes a row by nesting the label, source, page and action pieces in
 * the row frame, and puts the rename pieces there instead while a name is typed. Nothing here
 * keeps state: values come in as props, and clicks, typed text and the end of a rename go back out
 * through callbacks.
 */
import type { KeyboardEvent, ReactNode, Ref } from "react";
import { DrawerHeader } from "../dialogs/DrawerHeader.tsx";
import { actionLabel } from "../foundations/actionLabel.ts";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";
import { swallow } from "../interaction/swallow.ts";

export interface TocRowProps {
  testId?: string;
  /** A chapter that was detected, not added by hand. */
  auto?: boolean;
  /**
   * Marks the row with an attribute; the row itself is still drawn.
   */
  hidden?: boolean;
  /**
   * Left out, the row has no level attribute at all; 0 would be written as "0", since the test is
   * against undefined.
   */
  level?: number;
  /** The title of the part of the book that begins after this row. */
  partLabel?: string;
  children?: ReactNode;
  ref?: Ref<HTMLDivElement> | undefined;
}

/** A line of the table of contents while it is edited. */
export function TocRow({ testId, auto, hidden, level, partLabel, children, ref }: TocRowProps) {
  return (
    <div
      ref={ref}
      data-testid="toc-row"
      data-instance={testId}
      className="toc-row"
      data-auto={auto ? "true" : undefined}
      data-hidden={hidden ? "true" : undefined}
      data-level={level === undefined ? undefined : String(level)}
      data-editing="true"
    >
      {children}
      {partLabel && <DrawerHeader title={partLabel} variant="label" edge="part" />}
    </div>
  );
}

interface TocRowLabelProps {
  title: string;
  lang?: string;
  level?: number;
  testId?: string;
}

export function TocRowLabel({ title, lang, level, testId }: TocRowLabelProps) {
  return (
    <span
      data-testid={testId}
      className="toc-row-label"
      data-level={level === undefined ? undefined : String(level)}
      title={title}
      lang={lang}
    >
      {title}
    </span>
  );
}

export function TocRowLevel({ level }: { level: number }) {
  return <span className="toc-row-level">{level}</span>;
}

export function TocRowRename({ children }: { children?: ReactNode }) {
  return <div className="toc-row-rename">{children}</div>;
}

export interface TocRowRenameInputProps {
  value: string;
  /**
   * Gets the field's text, not the event. The caller must hand it back as `value`, or the field
   * keeps showing the old name.
   */
  onChange: (value: string) => void;
  /** Called at Enter, and at Escape, which gives the new name up. */
  onEnd?: (isGivenUp: boolean) => void;
  struck?: boolean;
  testId?: string;
  /** The name of the field for screen readers. */
  label?: string;
}

export function TocRowRenameInput({ value, onChange, onEnd, struck, testId, label }: TocRowRenameInputProps) {
  const handleKeyDown = (event: KeyboardEvent) => {
    // Enter and Escape also confirm or cancel a composed character. Such a press belongs to the
    // input method and must not end the rename, so it is left alone, as are all other keys.
    if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    swallow(event);
    // Enter passes false and Escape passes true. The new name isn't passed: it has already gone
    // out through `onChange`.
    onEnd?.(event.key === "Escape");
  };
  return (
    <input
      ref={selectAll}
      type="text"
      data-testid={testId}
      className="toc-row-rename-input"
      data-struck={struck === true}
      aria-label={label ?? value}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={handleKeyDown}
    />
  );
}

/**
 * React calls this with the field at mount and with null at unmount. It stands at module level so
 * that its identity stays the same between renders; a function made in the component would run
 * again after a keystroke and select the text, and the next letter would replace what was typed.
 */
function selectAll(field: HTMLInputElement | null): void {
  field?.select();
}

export function TocRowSource({ label, added, testId }: { label: string; added?: boolean; testId?: string }) {
  return (
    <span data-testid={testId} className="toc-row-source" data-added={flagAttr(added)}>
      {label}
    </span>
  );
}

export function TocRowActions({ children }: { children?: ReactNode }) {
  return <div className="toc-row-actions">{children}</div>;
}

interface TocRowButtonProps {
  label: string;
  /** The title of the row. */
  of?: string;
  onClick: () => void;
  testId?: string;
}

/** `icon` is a name of the icon set. */
export function TocRowIconButton({ icon, label, of, onClick, testId }: TocRowButtonProps & { icon: string }) {
  // The glyph is hidden from screen readers, so the name comes from `aria-label`, which takes both
  // the action and the row's title, while the tooltip has the action alone.
  return (
    <button
      type="button"
      data-testid={testId}
      className="toc-row-btn corvane-ia"
      aria-label={actionLabel(label, of)}
      title={label}
      data-once=""
      onClick={onClick}
    >
      <span
        className="toc-row-glyph"
        data-icon={icon}
        aria-hidden="true"
        style={cssVars({ "--icon": iconCssUrl(icon) })}
      />
    </button>
  );
}

/** A button that changes the row's level. At its limit it only looks disabled: the click still arrives. */
export function TocRowStep({
  glyph,
  label,
  of,
  onClick,
  atEnd,
  testId,
}: TocRowButtonProps & { glyph: string; atEnd?: boolean }) {
  // `disabled` isn't set at the limit, so the button can keep the focus, and `onClick` must cope
  // with a step past the end.
  return (
    <button
      type="button"
      data-testid={testId}
      className="toc-row-btn corvane-ia"
      data-end={atEnd ? "true" : undefined}
      aria-label={actionLabel(label, of)}
      title={label}
      onClick={onClick}
    >
      {glyph}
    </button>
  );
}

export function TocRowOk({ label, onClick, testId }: TocRowButtonProps) {
  return (
    <button type="button" data-testid={testId} className="toc-row-ok corvane-ia" onClick={onClick}>
      {label}
    </button>
  );
}

export function TocRowPage({ label }: { label: ReactNode }) {
  return <span className="toc-row-page">{label}</span>;
}

export function TocEditingHead({ label, hint }: { label: string; hint?: string }) {
  return (
    <div className="toc-editing-head">
      <div className="toc-editing-kicker">{label}</div>
      <p className="toc-editing-note">{hint}</p>
    </div>
  );
}

export function TocRows({ children }: { children?: ReactNode }) {
  return (
    <div className="toc-rows">
      <div className={SKELETON_HOST_CLASS}>{children}</div>
    </div>
  );
}

export function TocEditorHint({ text }: { text: string }) {
  return <p className="toc-editor-hint">{text}</p>;
}

export function TocPanelScroll({ children }: { children?: ReactNode }) {
  return <div className="toc-panel-scroll">{children}</div>;
}

/*
 * Draws a menu of actions over a scrim, in three parts that the caller nests: the scrim holds the
 * modal focus and the dismissal, the sheet turns items into a menu that arrow keys walk through,
 * and the cancel button stands by itself. None of them keeps state. Presses go out through
 * callbacks, and whether an item is armed or the sheet is there at all comes back in as props.
 */
import { Fragment, type ReactNode, type Ref, useImperativeHandle } from "react";
import { flagAttr, mergeClassNames, slugOf } from "../foundations/markup.ts";
import { walkWithArrows } from "../interaction/arrowKeys.ts";
import { useMenuFocus } from "../interaction/useMenuFocus.ts";
import { useModalFocus } from "../interaction/useModalFocus.ts";
import { dismissOnScrim } from "./ModalShell.tsx";

/**
 * The label is also the React key and, without a testId, the source of the test id, so labels must
 * differ within a sheet.
 */
export interface ActionSheetItem {
  label: string;
  go?: () => void;
  danger?: boolean;
  /** The item was pressed once and has asked back: the next press does it. */
  armed?: boolean;
  testId?: string;
  /** The caller's own element, a link for example, given the item's class names. */
  render?: (className: string) => ReactNode;
}

const ITEM_CLASS = "action-sheet-item corvane-ia";

export interface ActionSheetScrimProps {
  onDismiss?: () => void;
  testId?: string;
  scrimRef?: Ref<HTMLDivElement>;
  children?: ReactNode;
}

export function ActionSheetScrim({ onDismiss, testId, scrimRef, children }: ActionSheetScrimProps) {
  const ref = useModalFocus(onDismiss);
  // The element's ref belongs to the focus hook, so the caller's scrimRef is filled from it here.
  // This runs after mounting, when ref.current is set.
  useImperativeHandle(scrimRef, () => ref.current!, [ref]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and the sheet's cancel button do the same
    <div
      ref={ref}
      data-testid={testId}
      className="action-sheet-scrim"
      role="presentation"
      tabIndex={-1}
      onClick={dismissOnScrim(onDismiss)}
    >
      {children}
    </div>
  );
}

export interface ActionSheetProps {
  heading?: string;
  items: ActionSheetItem[];
  testId?: string;
  className?: string;
  children?: ReactNode;
}

/**
 * testId ends up in data-instance, while data-testid stays "action-sheet" for every sheet. An item
 * with render gets only the class name: its go, danger, armed and testId are ignored, so the
 * caller's element must see to them.
 */
export function ActionSheet({ heading, items, testId = "action-sheet", className, children }: ActionSheetProps) {
  return (
    <div
      ref={useMenuFocus()}
      data-testid="action-sheet"
      data-instance={testId}
      className={mergeClassNames("action-sheet", className)}
      role="menu"
      tabIndex={-1}
      aria-label={heading}
      onKeyDown={walkWithArrows}
    >
      {heading && <p className="action-sheet-heading">{heading}</p>}
      {items.map((item) =>
        item.render ? (
          <Fragment key={item.label}>{item.render(ITEM_CLASS)}</Fragment>
        ) : (
          <button
            key={item.label}
            type="button"
            role="menuitem"
            data-testid={item.testId ?? `action-${slugOf(item.label)}`}
            className={ITEM_CLASS}
            data-danger={flagAttr(item.danger)}
            data-armed={item.armed ? "true" : undefined}
            onClick={item.go}
          >
            {item.label}
          </button>
        ),
      )}
      {children}
    </div>
  );
}

/**
 * Closes nothing by itself: onCancel has to take the sheet away.
 */
export function ActionSheetCancel({ label, onCancel }: { label: string; onCancel: () => void }) {
  return (
    <button
      type="button"
      data-testid="action-sheet-cancel"
      className="action-sheet-cancel corvane-ia"
      onClick={onCancel}
    >
      {label}
    </button>
  );
}

/*
 * Provides the outer ground of a page and a column to put inside it, where the ref from
 * `useKeptFocus` on the shell keeps the focus on the page when a focused element is deleted by
 * key.
 */
import type { ReactNode } from "react";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { useKeptFocus } from "../interaction/useKeptFocus.ts";

/** The class for screens that end above a bar at the bottom of the window. */
export const BOTTOM_BAR_INSET_CLASS = "bottom-bar-inset";

export interface PageShellProps {
  /**
   * Ends up in `data-instance`; `data-testid` is "page-shell" for every shell.
   */
  testId?: string;
  column?: boolean;
  clipClass?: string;
  children?: ReactNode;
}

export function PageShell({ testId, column, clipClass, children }: PageShellProps) {
  return (
    <div
      ref={useKeptFocus()}
      data-testid="page-shell"
      data-instance={testId}
      data-column={flagAttr(column)}
      className={mergeClassNames("page-ground shelf-bg", clipClass)}
    >
      {children}
    </div>
  );
}

export function PageColumn({ className, children }: { className?: string; children?: ReactNode }) {
  return <div className={mergeClassNames("page-column shelf-bg content-width", className)}>{children}</div>;
}

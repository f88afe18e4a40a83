/*
 * Provides the plain containers of a shelf: its body, the grid for the cards and the message for a
 * shelf without books. They do not check whether there are books, so the caller decides between
 * grid and message.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../foundations/markup.ts";

export interface BookShelfProps {
  instance?: string;
  tourTarget?: string;
  className?: string;
  children?: ReactNode;
}

/**
 * The caller's class is merged with the shelf's own and does not replace it.
 */
export function BookShelf({ instance, tourTarget, className, children }: BookShelfProps) {
  return (
    <div
      data-testid="book-shelf"
      data-instance={instance}
      className={mergeClassNames("shelf-body", className)}
      data-tour-target={tourTarget}
    >
      {children}
    </div>
  );
}

export function ShelfGrid({ className, children }: { className?: string; children?: ReactNode }) {
  return (
    <div data-testid="shelf-grid" className={mergeClassNames("el-shelf-grid", className)}>
      {children}
    </div>
  );
}

/** Says why a shelf shows no book. */
export function ShelfBlank({ title, body }: { title: string; body?: string }) {
  // The body element is rendered even when no `body` is given, and is then empty.
  return (
    <div data-testid="shelf-blank" className="el-shelf-blank">
      <div className="el-blank-title">{title}</div>
      <div className="el-blank-body">{body}</div>
    </div>
  );
}

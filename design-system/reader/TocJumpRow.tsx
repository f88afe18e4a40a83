import type { Ref } from "react";
import { flagAttr } from "../foundations/markup.ts";
import { activateOnEnterOrSpace } from "../interaction/activateOnEnterOrSpace.ts";

export interface TocJumpRowProps {
  title: string;
  /** The book's language. */
  language?: string;
  level: number;
  /** How far into the book the chapter stands, as text. */
  progress?: string;
  page?: string | number | null;
  active?: boolean;
  onClick?: () => void;
  ref?: Ref<HTMLDivElement>;
}

/** A line of the table of contents. */
export function TocJumpRow({ title, language, level, progress, page, active, onClick, ref }: TocJumpRowProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a row that other code finds by its role and marks as the current one
    <div
      ref={ref}
      data-testid="toc-entry"
      className="toc-entry corvane-ia"
      data-active={flagAttr(active)}
      data-level={String(level)}
      data-progress={progress}
      role="button"
      tabIndex={0}
      aria-current={active || undefined}
      onClick={onClick}
      onKeyDown={activateOnEnterOrSpace(onClick)}
    >
      <span data-testid="toc-entry-title" className="toc-entry-title" lang={language}>
        {title}
      </span>
      {page ? (
        <span data-testid="toc-entry-page" className="toc-entry-page">
          {page}
        </span>
      ) : null}
    </div>
  );
}

/** A page reference in a book's own printed table of contents. */
export function PageJumpText({ label, onJump }: { label: string; onJump: () => void }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: part of a text that wraps, which a button doesn't
    <span
      className="page-jump-text corvane-ia"
      data-interactive=""
      role="button"
      tabIndex={0}
      onClick={(event) => {
        event.stopPropagation();
        onJump();
      }}
      onKeyDown={activateOnEnterOrSpace(onJump)}
    >
      {label}
    </span>
  );
}

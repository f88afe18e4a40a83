/*
 * Draws one catalog book as a card, or a skeleton in its place while the book is loading.
 * `LibraryCard` makes that choice and hands the rest of its props on to the body, which lays out
 * whatever cover and action the caller built. The add button and the ribbon are separate pieces
 * that a caller can put into those two slots. No state is kept here: owned, busy and loading all
 * come in as props.
 */
import type { ComponentProps, ReactNode } from "react";
import { flagAttr, mergeClassNames } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";

export interface LibraryCardBodyProps {
  catalogId: string;
  cover: ReactNode;
  title: string;
  /** The book's language. */
  language?: string;
  author?: string | null;
  meta?: string | null;
  action?: ReactNode;
  /** Whether the book is on the reader's shelf already. */
  owned?: boolean;
}

export interface LibraryCardProps extends LibraryCardBodyProps {
  loading?: boolean;
  /**
   * Read only while `loading` is set; the finished card takes no notice of it.
   */
  compact?: boolean;
}

/** A book of the catalog. */
export function LibraryCard({ loading, compact, ...body }: LibraryCardProps) {
  // The body isn't mounted while loading, so the required `catalogId`, `cover` and `title` can
  // then be blank.
  return (
    <div className="u-contents" data-testid="library-card">
      {loading ? <LibraryCardSkeleton compact={compact} /> : <LibraryCardBody {...body} />}
    </div>
  );
}

/**
 * An author or meta that is null or empty leaves out its element too, so no blank line remains.
 */
export function LibraryCardBody({
  catalogId,
  cover,
  title,
  language,
  author,
  meta,
  action,
  owned,
}: LibraryCardBodyProps) {
  return (
    <div
      data-catalog-id={catalogId}
      className="library-card group"
      data-paper={usePaper()}
      data-owned={flagAttr(owned)}
    >
      <div className="library-card-art">
        <div className={SKELETON_HOST_CLASS}>{cover}</div>
      </div>
      <span className="library-card-title" title={title} lang={language}>
        {title}
      </span>
      {author && <span className="library-card-author">{author}</span>}
      {meta && <span className="library-card-meta">{meta}</span>}
      {action}
    </div>
  );
}

export function LibraryCardSkeleton({ compact }: { compact?: boolean }) {
  return (
    <div className="library-card library-card-skeleton" data-compact={flagAttr(compact)}>
      <div className="library-card-skeleton-art" />
      {[1, 2, 3, 4].map((line) => (
        <div key={line} className={SKELETON_HOST_CLASS}>
          <Skeleton />
        </div>
      ))}
    </div>
  );
}

export interface LibraryAddBtnProps {
  label: string;
  disabled?: boolean;
  /**
   * Unlike `disabled`, this leaves the button focusable and takes away just the click handler, so
   * a second press adds nothing.
   */
  busy?: boolean;
  onAdd: () => void;
}

export function LibraryAddBtn({ label, disabled, busy, onAdd }: LibraryAddBtnProps) {
  return (
    <button
      type="button"
      data-testid="library-add-btn"
      className="library-card-add corvane-ia"
      disabled={disabled}
      aria-busy={busy}
      onClick={busy ? undefined : onAdd}
    >
      {label}
    </button>
  );
}

/** A bookmark that hangs over the top edge of a cover. */
export function LibraryRibbon({ className, stack, ...rest }: ComponentProps<"span"> & { stack?: boolean }) {
  // `rest` is spread last, so a caller's attributes win over the ones set here, while `className`
  // is taken out first and merged.
  return (
    <span
      data-testid="library-ribbon"
      className={mergeClassNames("library-ribbon", className)}
      data-stack={flagAttr(stack === true)}
      {...rest}
    />
  );
}

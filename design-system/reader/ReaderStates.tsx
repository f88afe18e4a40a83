/*
 * Covers what the reader shows when there is no page to read: a skeleton that can carry a progress
 * display, and an error with an optional action, laid out inside `ReaderStates`.
 */
import type { ReactNode } from "react";
import { cssVars } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { SKELETON_HOST_CLASS, Skeleton } from "../foundations/Skeleton.tsx";

/** Stands for a page while pages are being built. */
export function ReaderSkeleton({ progress }: { progress?: ReactNode }) {
  return (
    <div data-testid="reader-skeleton" className="reader-skeleton" data-paper={usePaper()}>
      {[1, 2, 3, 4, 5, 6].map((line) => (
        <div key={line} className={SKELETON_HOST_CLASS}>
          <Skeleton size="line" />
        </div>
      ))}
      {progress}
    </div>
  );
}

export function PaginationProgress({ percent }: { percent: number }) {
  // Keeps the text and the bar within range: 130 shows as 100% and -5 as 0%. Nothing is rounded,
  // so 42.5 shows as "42.5%". The bar gets no width of its own here; the value reaches the styles
  // through `--rsk-fill` on the outer element.
  const shown = Math.min(100, Math.max(0, percent));
  return (
    <div className="pagination-progress" aria-live="polite" style={cssVars({ "--rsk-fill": `${shown}%` })}>
      <span data-testid="pagination-progress" className="pagination-progress-text" data-percent={shown}>
        {`${shown}%`}
      </span>
      <div className="pagination-progress-track">
        <div data-testid="pagination-progress-bar" className="pagination-progress-bar" />
      </div>
    </div>
  );
}

export function ReaderStates({ children }: { children?: ReactNode }) {
  return (
    <div data-testid="reader-states" className="reader-states" data-paper={usePaper()}>
      {children}
    </div>
  );
}

export interface ReaderErrorProps {
  title: string;
  /**
   * Its paragraph is rendered even when this is missing, and is then empty.
   */
  detail?: string;
  action?: ReactNode;
}

export function ReaderError({ title, detail, action }: ReaderErrorProps) {
  return (
    <ReaderStates>
      <h2 data-testid="reader-error-title" className="reader-error-title">
        {title}
      </h2>
      <p data-testid="reader-error-detail" className="reader-error-detail">
        {detail}
      </p>
      {action}
    </ReaderStates>
  );
}

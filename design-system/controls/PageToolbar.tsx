/*
 * Lays out the top row of a page: the count, then the filters, then the search box and the main
 * action. A part whose prop is missing is left out, apart from the filters' container, which
 * stays. It keeps no state and passes the handlers straight on.
 */
import type { ReactNode } from "react";
import { Button } from "../foundations/Button.tsx";
import { usePaper } from "../foundations/PaperContext.ts";
import { SearchBox, type SearchBoxProps } from "./SearchBox.tsx";

export interface PageToolbarProps {
  /**
   * The number 0 draws nothing; a text such as "0 books" is drawn.
   */
  count?: ReactNode;
  /**
   * Wins over `count`, so an old count is hidden while a new one loads.
   */
  countLoading?: boolean;
  /**
   * Spread after the `underline` variant, so a variant given here replaces it.
   */
  search?: SearchBoxProps;
  action?: { label: string; onClick: () => void; testId?: string };
  /** The filters. */
  children?: ReactNode;
}

export function PageToolbar({ count, countLoading, search, action, children }: PageToolbarProps) {
  const paper = usePaper();
  return (
    <div data-testid="page-toolbar" className="page-toolbar">
      {countLoading ? (
        <span
          data-testid="page-toolbar-count-skeleton"
          className="ptb-count ptb-count-skel"
          data-paper={paper}
          aria-hidden="true"
        />
      ) : count ? (
        <span className="ptb-count u-label-sm">{count}</span>
      ) : null}
      <div className="ptb-filters">{children}</div>
      <span className="ptb-fill" />
      {search && <SearchBox variant="underline" {...search} />}
      {action && (
        <Button variant="primary" size="md" data-testid={action.testId} onClick={action.onClick}>
          {action.label}
        </Button>
      )}
    </div>
  );
}

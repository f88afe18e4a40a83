import { useEffect } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { useUrlPage } from "#core/base/registry/urlLocation.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { flagAttr } from "#design/foundations/markup.ts";
import { pageWindow } from "./pageWindow.ts";

const BUTTON_CLASS = "corvane-tap corvane-pg-btn corvane-ia";

interface PagerProps {
  currentPage: number;
  totalPages: number;
  onChange: (page: number) => void;
  "data-testid"?: string;
}

export function Pager({ currentPage, totalPages, onChange, "data-testid": testId }: PagerProps) {
  const t = useT();
  if (totalPages <= 1) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a landmark of its own for each list would be one too many
    <div role="navigation" aria-label="pagination" data-testid={testId} className="corvane-pg-row">
      <button
        type="button"
        data-testid="pagination-prev"
        className={BUTTON_CLASS}
        disabled={currentPage <= 1}
        onClick={() => onChange(currentPage - 1)}
      >
        <Icon name="chevron-left" size={14} />
        {t("common.prev")}
      </button>
      {pageWindow(currentPage, totalPages).map((page, index) =>
        page === "…" ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a gap is nothing but its place
          <span key={`gap-${index}`} className="corvane-pg-gap">
            …
          </span>
        ) : (
          <button
            key={page}
            type="button"
            data-testid={`pagination-page-${page}`}
            className={BUTTON_CLASS}
            data-active={page === currentPage}
            data-on={flagAttr(page === currentPage)}
            aria-current={page === currentPage ? "page" : undefined}
            onClick={() => onChange(page)}
          >
            {page}
          </button>
        ),
      )}
      <button
        type="button"
        data-testid="pagination-next"
        className={BUTTON_CLASS}
        disabled={currentPage >= totalPages}
        onClick={() => onChange(currentPage + 1)}
      >
        {t("common.next")}
        <Icon name="chevron-right" size={14} />
      </button>
    </div>
  );
}

/** Leads back to the last page when a list has become too short for the one that is shown. */
export function useExistingPage(page: number, total: number, pageSize: number, go: (page: number) => void): void {
  const lastPage = Math.ceil(total / pageSize);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `go` is another one each time
  useEffect(() => {
    // Nothing is known of a list without items: it may still be loading.
    if (lastPage > 0 && page > lastPage) go(lastPage);
  }, [page, lastPage]);
}

/** The pager of a list whose page is kept in the address. */
export function UrlPager({ total, defaultPageSize }: { total: number; defaultPageSize: number }) {
  const { page, pageSize, go } = useUrlPage(defaultPageSize);
  const totalPages = Math.max(1, Math.ceil(total / pageSize));
  useExistingPage(page, total, pageSize, go);
  const change = (next: number) => {
    go(next);
    // The pager stands below its list, and the next page is read from its top.
    document.querySelector("[data-testid='page-shell']")?.scrollTo({ top: 0 });
  };
  return <Pager data-testid="pagination" currentPage={page} totalPages={totalPages} onChange={change} />;
}

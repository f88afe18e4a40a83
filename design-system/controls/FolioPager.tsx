/*
 * Draws a page counter between a back and a forward button. The page is the caller's: a step only
 * calls `onPrev` or `onNext`, and the counter moves when `page` does. With one page or none, just
 * the empty wrapper is left.
 */
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface FolioPagerProps {
  /**
   * Counted from 1. On page 1 of 5 only the forward step is enabled, on page 5 only the back step.
   */
  page: number;
  totalPages: number;
  onPrev: () => void;
  onNext: () => void;
  prevLabel: string;
  nextLabel: string;
  testId?: string;
}

export function FolioPager({
  page,
  totalPages,
  onPrev,
  onNext,
  prevLabel,
  nextLabel,
  testId = "pagination",
}: FolioPagerProps) {
  const paper = usePaper();
  return (
    <div className="u-contents" data-testid="folio-pager">
      {totalPages > 1 && (
        <div data-testid={testId} className="folio-pager" data-paper={paper}>
          <FolioStep dir="prev" label={prevLabel} enabled={page > 1} onStep={onPrev} />
          <span data-testid="folio-label" className="folio-label">
            {page} / {totalPages}
          </span>
          <FolioStep dir="next" label={nextLabel} enabled={page < totalPages} onStep={onNext} />
        </div>
      )}
    </div>
  );
}

interface FolioStepProps {
  dir: "prev" | "next";
  label: string;
  enabled: boolean;
  onStep: () => void;
}

/**
 * The `disabled` attribute keeps clicks from reaching `onStep`, so a handler isn't called beyond
 * its end.
 */
function FolioStep({ dir, label, enabled, onStep }: FolioStepProps) {
  return (
    <button
      type="button"
      data-testid={`folio-${dir}`}
      className="folio-step corvane-ia"
      data-on={flagAttr(enabled)}
      aria-label={label}
      disabled={!enabled}
      onClick={onStep}
    >
      <Icon name={dir === "prev" ? "chevron-left" : "chevron-right"} size={16} />
    </button>
  );
}

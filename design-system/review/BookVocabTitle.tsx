/*
 * Renders the head of a book's vocabulary page: a back link, the title, a line of details and the
 * optional actions. The title component takes the props it shows itself and hands the rest on to
 * the actions.
 */
import { usePaperOr } from "../foundations/PaperContext.ts";
import { useInAppLink } from "../interaction/useInAppLink.ts";

export interface BookVocabTitleProps {
  /**
   * Goes through `usePaperOr`; if that yields nothing, the head falls back to "light".
   */
  paper?: string;
  backHref: string;
  title: string;
  /** The book's language. */
  language?: string;
  meta: string;
  /** The name of the link to the review. Without it, there is no link. */
  reviewLabel?: string;
  /**
   * Needed even without `reviewLabel`, because the link hook runs on each render, before the label
   * is looked at.
   */
  reviewHref: string;
  /**
   * Left out, there is no print button. An empty string still renders one, without text, since the
   * check is for undefined only.
   */
  printLabel?: string;
  onPrint: () => void;
}

/** The head of a book's vocabulary. */
export function BookVocabTitle({ paper, backHref, title, language, meta, ...actions }: BookVocabTitleProps) {
  const back = useInAppLink(backHref);
  return (
    <div data-testid="book-vocab-title" className="vocab-book-head" data-paper={usePaperOr(paper) ?? "light"}>
      <a data-testid="vocab-book-back" className="vocab-book-back corvane-ia" title="Back" {...back} />
      <h1 className="vocab-book-title" lang={language}>
        {title}
      </h1>
      <span className="vocab-book-meta">{meta}</span>
      <BookVocabActions {...actions} />
    </div>
  );
}

/**
 * Has to match what `BookVocabTitle` leaves in its rest props; a new action prop must be added
 * here too.
 */
type BookVocabActionsProps = Pick<BookVocabTitleProps, "reviewLabel" | "reviewHref" | "printLabel" | "onPrint">;

function BookVocabActions({ reviewLabel, reviewHref, printLabel, onPrint }: BookVocabActionsProps) {
  const review = useInAppLink(reviewHref);
  return (
    <div className="vocab-book-actions">
      {reviewLabel !== undefined && (
        <a data-testid="review-book-btn" className="vocab-book-review corvane-ia" {...review}>
          {reviewLabel}
        </a>
      )}
      {printLabel !== undefined && (
        <button type="button" data-testid="vocab-print-btn" className="vocab-book-review corvane-ia" onClick={onPrint}>
          {printLabel}
        </button>
      )}
    </div>
  );
}

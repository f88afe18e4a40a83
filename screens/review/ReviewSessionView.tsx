import type { ReactNode } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { Button } from "#design/foundations/Button.tsx";
import { ReviewCardSlot } from "./ReviewCardSlot.tsx";
import type { ReviewScreenSession } from "./useReviewSession.ts";

interface ReviewSessionViewProps {
  session: ReviewScreenSession;
  /** All words are from one book. */
  ofOneBook: boolean;
  showAll: boolean;
  onShowAll: () => void;
  onBack: () => void;
}

export function ReviewSessionView({ session, ofOneBook, showAll, onShowAll, onBack }: ReviewSessionViewProps) {
  const t = useT();
  const { error, done, totalCount, stats, slots, round, mode, loadEntries } = session;
  const back = (
    <Button variant="ghost" onClick={onBack}>
      {t("review.back")}
    </Button>
  );
  const again = (label: string) => (
    <Button variant="primary" size="md" onClick={() => void loadEntries()}>
      {label}
    </Button>
  );
  // First what went wrong: an error says nothing about whether there are words.
  if (error !== null) {
    return (
      <ReviewNote testId="review-error" text={error || t("login.networkError")}>
        {back}
        {again(t("review.retry"))}
      </ReviewNote>
    );
  }
  if (totalCount === 0) {
    return (
      <ReviewNote testId="review-empty" text={t(showAll ? "review.noWordsAtAll" : "review.noWords")}>
        {!showAll && (
          <Button variant="ghost" size="sm" onClick={onShowAll}>
            {t("review.showAllHint")}
          </Button>
        )}
      </ReviewNote>
    );
  }
  if (done) {
    const counts = { correct: stats.know, fuzzy: stats.fuzzy, wrong: stats.dont_know };
    return (
      <ReviewNote testId="review-complete" title={t("review.sessionComplete")} text={t("review.stats", counts)}>
        {back}
        {again(t(ofOneBook ? "review.startReview" : "review.startReviewShort"))}
      </ReviewNote>
    );
  }
  return (
    <div key={`${round} ${mode}`} ref={focusFirstField} className="review-cards">
      {slots.map((slot, index) => slot && <ReviewCardSlot key={slot.cardId} index={index} slot={slot} {...session} />)}
    </div>
  );
}

/** Each field takes the focus as it appears: of two that appear together, the first should have it. */
function focusFirstField(cards: HTMLElement | null): void {
  cards?.querySelector("input")?.focus();
}

interface ReviewNoteProps {
  testId: string;
  title?: string;
  text: string;
  children: ReactNode;
}

function ReviewNote({ testId, title, text, children }: ReviewNoteProps) {
  return (
    <div data-testid={testId} className="review-note">
      {title && <h2 className="review-note-title">{title}</h2>}
      <p className="review-note-text">{text}</p>
      <div className="review-note-actions">{children}</div>
    </div>
  );
}

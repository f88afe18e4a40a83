/*
 * Holds one place of the review: the card for the current mode and, once it is answered, the bar
 * that grades it. The cards change nothing themselves; their callbacks write flips, answers and
 * checks into the slot at this index, and the changed slot comes back as a prop. A grade goes to
 * `submitReview` with the same index. Each newly mounted card group may also pick up a focus that
 * was lost with the card before it.
 */
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { ReviewGrade } from "#core/data/backend/records/vocabulary.ts";
import type { ReviewSlot } from "#core/study/review/reviewSession.ts";
import { GradeRow } from "#design/pages/GradeRow.tsx";
import { CardSlot } from "#design/review/CardSlot.tsx";
import { DictationCard } from "./DictationCard.tsx";
import { QuickCard } from "./QuickCard.tsx";
import { SpellingDrillCard } from "./SpellingDrillCard.tsx";
import type { ReviewScreenSession } from "./useReviewSession.ts";

/**
 * Indexed by the review mode, so a new mode needs its card here.
 */
const CARDS = { flashcard: QuickCard, drill: SpellingDrillCard, dictation: DictationCard };

/** What each kind of card is given. */
export interface ReviewCardProps {
  slot: ReviewSlot;
  onFlip: () => void;
  onAnswer: (answer: string) => void;
  onCheck: () => void;
}

interface ReviewCardSlotProps extends Pick<ReviewScreenSession, "mode" | "updateSlot" | "submitReview"> {
  index: number;
  slot: ReviewSlot;
}

export function ReviewCardSlot({ index, slot, mode, updateSlot, submitReview }: ReviewCardSlotProps) {
  const Card = CARDS[mode];
  const flip = () => {
    clientLogger.info("[CardSlot] flip", { index, wasFlipped: slot.isFlipped });
    updateSlot(index, { isFlipped: !slot.isFlipped });
  };
  // A flashcard counts as answered by being turned, the typed modes by being checked. Turning a
  // flashcard back takes the bar away again.
  const isAnswered = slot.isFlipped || slot.drillChecked;
  // The ref is a function of the module, so React calls it on mounting and unmounting only. An
  // inline function would be new in each render and would be called each time.
  return (
    <CardSlot
      instance="review-card"
      bar={isAnswered ? <ReviewGradeBar onGrade={(grade) => submitReview(index, grade)} /> : null}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be without a box */}
      <div
        ref={takeLostFocus}
        className="u-contents"
        data-testid="flashcard-view"
        role="group"
        aria-label={String(index + 1)}
      >
        <Card
          slot={slot}
          onFlip={flip}
          onAnswer={(answer) => updateSlot(index, { answer })}
          onCheck={() => updateSlot(index, { drillChecked: true })}
        />
      </div>
    </CardSlot>
  );
}

/** A graded card leaves with the focus: the keyboard goes on from the next one. */
function takeLostFocus(card: HTMLElement | null): void {
  // When the focused element is removed, the browser falls back to the body. Anything else here
  // means the user is busy elsewhere, and the focus stays there.
  if (document.activeElement !== document.body) return;
  // On unmounting React passes null and nothing happens. Scrolling is prevented so that the page
  // doesn't jump to the new card.
  card?.querySelector<HTMLElement>("[tabindex]")?.focus({ preventScroll: true });
}

function ReviewGradeBar({ onGrade }: { onGrade: (grade: ReviewGrade) => void }) {
  const t = useT();
  const gradeOf = (grade: ReviewGrade) => () => onGrade(grade);
  return (
    <GradeRow
      size="compact"
      tourKey="grades"
      grades={[
        {
          tone: "again",
          label: t("review.dontKnow"),
          testId: "review-grade-dont-know",
          onSelect: gradeOf("dont_know"),
        },
        { tone: "fuzzy", label: t("review.fuzzy"), testId: "review-grade-fuzzy", onSelect: gradeOf("fuzzy") },
        { tone: "good", label: t("review.know"), testId: "review-grade-know", onSelect: gradeOf("know") },
      ]}
    />
  );
}

/*
 * Draws the top of the review: the way back, the progress and the filters. It keeps no state: the
 * filter and the switch for all words arrive as pairs of a value and its setter, and each chip
 * only reports the wanted value. A compact window offers fewer filters and leaves out the switch.
 */
import { useT } from "#core/base/locale/translate.ts";
import { REVIEW_POS_FILTERS, type ReviewPosFilter } from "#core/study/review/dueWords.ts";
import { answeredCount, type ReviewSession } from "#core/study/review/reviewSession.ts";
import { FilterChip } from "#design/controls/FilterChip.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { RoundIconButton } from "#design/foundations/RoundIconButton.tsx";
import { useCompact, useCompactAttr } from "#design/foundations/sizeClass.ts";
import { HairlineProgress } from "#design/review/HairlineProgress.tsx";

/**
 * Picks from the full list by key. Their order on the screen still comes from that list, not from
 * this one.
 */
const COMPACT_REVIEW_FILTERS: readonly ReviewPosFilter[] = ["all", "noun", "verb"];

/**
 * A value together with the way to change it, so that the header can pass both on to the filter
 * row as one prop.
 */
interface Choice<Value> {
  value: Value;
  onChange: (value: Value) => void;
}

interface ReviewHeaderProps extends ReviewFilterRowProps, Pick<ReviewSession, "stats" | "totalCount"> {
  onBack: () => void;
}

export function ReviewHeader({ stats, totalCount, filter, showAll, onBack }: ReviewHeaderProps) {
  const t = useT();
  const reviewed = answeredCount(stats);
  // An empty round shows 0 percent, as dividing by zero would give NaN. One answer out of three
  // gives 33.3 percent. Three answers to a single word would give 300, so the bar stops at 100
  // while the counter goes on and says 3/1.
  return (
    <header data-testid="review-header" className="review-header" data-compact={useCompactAttr()}>
      <RoundIconButton
        testId="review-back"
        iconUrl={iconUrlFor("arrow-left")}
        title={t("common.back")}
        ariaLabel={t("common.back")}
        onClick={onBack}
      />
      <HairlineProgress
        // Cards that come back are counted each time.
        percent={totalCount === 0 ? 0 : Math.min(100, (reviewed / totalCount) * 100)}
        counter={`${reviewed}/${totalCount}`}
        counterTestId="review-progress"
      />
      <ReviewFilterRow filter={filter} showAll={showAll} />
    </header>
  );
}

interface ReviewFilterRowProps {
  filter: Choice<ReviewPosFilter>;
  showAll: Choice<boolean>;
}

function ReviewFilterRow({ filter, showAll }: ReviewFilterRowProps) {
  const t = useT();
  const compact = useCompact();
  // A wide window offers every filter, a compact one those of the short list.
  const offered = REVIEW_POS_FILTERS.filter(({ key }) => !compact || COMPACT_REVIEW_FILTERS.includes(key));
  // The filters set their own key, so clicking the active one asks for the same again, while the
  // last chip flips between on and off. In a compact window "all" gets a label of its own.
  return (
    <div className="review-filters">
      {offered.map(({ key, label }) => (
        <FilterChip
          key={key}
          testId={`review-filter-${key}`}
          label={t(compact && key === "all" ? "review.filterAll" : label)}
          active={key === filter.value}
          onClick={() => filter.onChange(key)}
        />
      ))}
      {!compact && (
        <>
          <span className="review-filters-gap" />
          <FilterChip
            testId="review-filter-showall"
            label={t("review.showAll")}
            active={showAll.value}
            onClick={() => showAll.onChange(!showAll.value)}
          />
        </>
      )}
    </div>
  );
}

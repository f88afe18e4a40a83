/*
 * Lets the user switch between the ways of reviewing, with the current mode and the change of it
 * left to the parent.
 */
import { useT } from "#core/base/locale/translate.ts";
import type { ReviewMode } from "#core/study/review/reviewSession.ts";
import { SegmentedControl } from "#design/controls/SegmentedControl.tsx";
import type { MainKey } from "#locales/catalogs.ts";

/**
 * The segments appear in this order. The labels are keys and not texts, as they are translated on
 * rendering, in the language then in use.
 */
const REVIEW_MODES: readonly { id: ReviewMode; label: MainKey }[] = [
  { id: "flashcard", label: "review.quickMode" },
  { id: "drill", label: "review.spellingMode" },
  { id: "dictation", label: "review.dictationMode" },
];

interface ReviewModeToggleProps {
  mode: ReviewMode;
  onSwitch: (mode: ReviewMode) => void;
}

export function ReviewModeToggle({ mode, onSwitch }: ReviewModeToggleProps) {
  const t = useT();
  return (
    <SegmentedControl
      variant="plain"
      testId="review-mode-toggle"
      testIdPrefix="review-mode"
      options={REVIEW_MODES.map(({ id, label }) => ({ id, label: t(label) }))}
      value={mode}
      onChange={onSwitch}
    />
  );
}

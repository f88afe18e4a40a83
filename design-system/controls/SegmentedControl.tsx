/*
 * Lays out a row of buttons that act as one radio group. The owner holds the chosen id: a click
 * hands the new one to onChange, and the choice shows once it comes back as value. Key presses
 * bubble to the surrounding element, where chooseWithArrows takes them.
 */
import { chooseWithArrows } from "../interaction/arrowKeys.ts";

export interface SegmentedControlProps<Id extends string> {
  options: readonly { id: Id; label: string }[];
  value: Id | null;
  onChange: (id: Id) => void;
  testIdPrefix?: string;
  testId?: string;
  variant?: "plain";
}

export function SegmentedControl<Id extends string>({
  options,
  value,
  onChange,
  testIdPrefix,
  testId,
  variant,
}: SegmentedControlProps<Id>) {
  // Tab stops at the chosen segment. If value is null or matches no option, the first one stands
  // in, or the group couldn't be reached with Tab: for a, b, c and null that is a.
  const tabStop = options.some(({ id }) => id === value) ? value : options[0]?.id;
  return (
    <div
      data-testid="segmented-control"
      data-instance={testId}
      className="segmented-control"
      data-variant={variant}
      role="radiogroup"
      tabIndex={-1}
      onKeyDown={chooseWithArrows}
    >
      {options.map(({ id, label }) => (
        // biome-ignore lint/a11y/useSemanticElements: segments are buttons that share one choice
        <button
          key={id}
          type="button"
          role="radio"
          data-testid={testIdPrefix && `${testIdPrefix}-${id}`}
          className="segmented-control__item corvane-ia"
          data-active={id === value ? "true" : undefined}
          aria-checked={id === value}
          tabIndex={id === tabStop ? 0 : -1}
          onClick={() => onChange(id)}
        >
          {label}
        </button>
      ))}
    </div>
  );
}

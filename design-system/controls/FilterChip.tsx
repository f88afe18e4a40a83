/*
 * Draws a toggle button for a filter, whose on or off state the caller holds.
 */
import { useCompactAttr } from "../foundations/sizeClass.ts";

export interface FilterChipProps {
  label: string;
  /**
   * Left out counts as off; `aria-pressed` is still written as false, so the chip stays a toggle
   * for screen readers.
   */
  active?: boolean;
  onClick: () => void;
  testId?: string;
}

export function FilterChip({ label, active, onClick, testId }: FilterChipProps) {
  return (
    <button
      type="button"
      data-testid="filter-chip"
      data-instance={testId}
      className="filter-chip corvane-ia"
      data-active={active ? "true" : undefined}
      data-compact={useCompactAttr()}
      aria-pressed={Boolean(active)}
      onClick={onClick}
    >
      {label}
    </button>
  );
}

/*
 * Draws a slider with an optional readout beside it. The value is the caller's, so the thumb stays
 * moved only if `onChange` leads to a new `value`.
 */
import { cssVars } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface RangeSliderProps {
  value: number;
  min: number;
  max: number;
  /**
   * Gets whole numbers, as the input's text goes through `parseInt`.
   */
  onChange: (value: number) => void;
  ariaLabel: string;
  testId?: string;
  /**
   * Also spoken in place of the bare number.
   */
  readout?: string;
  readoutTestId?: string;
}

export function RangeSlider({
  value,
  min,
  max,
  onChange,
  ariaLabel,
  testId,
  readout,
  readoutTestId,
}: RangeSliderProps) {
  const paper = usePaper();
  // The filled share is the value's place between the ends: 30 between 20 and 40 gives 50%. When
  // all three are equal, dividing by 1 avoids 0 / 0 and gives 0%.
  return (
    <div data-testid="range-slider" className="range-slider-row">
      <input
        type="range"
        data-testid={testId}
        className="range-slider"
        data-paper={paper}
        aria-label={ariaLabel}
        aria-valuetext={readout}
        min={min}
        max={max}
        value={value}
        style={cssVars({ "--rs-fill": `${((value - min) / (max - min || 1)) * 100}%` })}
        onChange={(event) => onChange(Number.parseInt(event.target.value, 10))}
      />
      {readout && (
        <span data-testid={readoutTestId} className="range-slider-readout" data-paper={paper}>
          {readout}
        </span>
      )}
    </div>
  );
}

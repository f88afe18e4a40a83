/*
 * Draws a value as a rail with a fill, a knob and optional ticks, placed by percentages that go to
 * the stylesheet as custom properties. It keeps no state: a press on the rail only calls onBump,
 * and the owner decides on the next value.
 */
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";

export interface StepTrackProps {
  value: number;
  min: number;
  max: number;
  onBump?: () => void;
  testId?: string;
  label?: string;
  readout?: string;
  steps?: number;
}

function percentOf(value: number, min: number, max: number): number {
  // An empty or reversed range gives 0 instead of a division by zero. Values outside are clamped:
  // 99 between 10 and 30 would be 445% and becomes 100.
  return max > min ? Math.max(0, Math.min(100, ((value - min) / (max - min)) * 100)) : 0;
}

/** Shows where a value stands. Two buttons beside it change the value. */
export function StepTrack({ value, min, max, onBump, testId, label, readout, steps }: StepTrackProps) {
  const percent = percentOf(value, min, max);
  // Two ticks at least, as the next line divides by tickCount - 1. Five steps give 0, 25, 50, 75
  // and 100.
  const tickCount = steps === undefined ? 0 : Math.max(2, steps);
  const ticks = Array.from({ length: tickCount }, (_, index) => (index / (tickCount - 1)) * 100);
  return (
    <div data-testid="step-track" data-instance={testId} className="step-track" data-paper={usePaper()}>
      {label && <span className="step-track-label">{label}</span>}
      <div
        className="step-track-rail corvane-ia"
        aria-hidden="true"
        style={cssVars({ "--st-fill": `${percent}%`, "--st-knob": `${percent}%` })}
        onClick={onBump}
      >
        <span className="step-track-fill" />
        {ticks.map((at) => (
          <span
            key={at}
            className="step-track-tick"
            data-past={flagAttr(at <= percent)}
            style={cssVars({ "--st-at": `${at}%` })}
          />
        ))}
        <span className="step-track-knob" data-testid="step-track-knob" />
      </div>
      {readout && <span className="step-track-readout">{readout}</span>}
    </div>
  );
}

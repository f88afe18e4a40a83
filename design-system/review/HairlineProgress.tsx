/*
 * Draws a thin progress bar with an optional counter beside it.
 */
import { cssVars } from "../foundations/markup.ts";

export interface HairlineProgressProps {
  /**
   * Becomes the width variable as it is, so 40 gives "40%"; it is neither rounded nor held between
   * 0 and 100.
   */
  percent: number;
  /**
   * Missing or empty, no counter is rendered, and `counterTestId` goes unused.
   */
  counter?: string;
  counterTestId?: string;
}

export function HairlineProgress({ percent, counter, counterTestId }: HairlineProgressProps) {
  return (
    <div data-testid="hairline-progress" className="hairline-progress">
      <div className="hairline-progress-track">
        <div className="hairline-progress-fill" style={cssVars({ "--progress": `${percent}%` })} />
      </div>
      {counter && (
        <span data-testid={counterTestId} className="hairline-progress-counter">
          {counter}
        </span>
      )}
    </div>
  );
}

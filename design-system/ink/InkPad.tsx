/*
 * Lays out a pad for handwriting: the quoted text, a sheet to write on and three buttons. It holds
 * no strokes and doesn't close itself. Strokes come in as props and go straight on to `InkSheet`,
 * while clearing, cancelling and finishing are only reported to the caller.
 */
import { Button } from "../foundations/Button.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { InkSheet, type InkSheetProps } from "./InkSheet.tsx";

/**
 * The three picked props aren't named by `InkPad`; they reach the sheet through the rest object. A
 * prop added here and not taken out there would be passed to `InkSheet` as well.
 */
export interface InkPadProps extends Pick<InkSheetProps, "strokes" | "live" | "sheetEvents"> {
  /** The marked text that the note is about. */
  quote: string;
  ink: string;
  compact?: boolean;
  labels: { clear: string; cancel: string; done: string };
  onClear: () => void;
  onCancel: () => void;
  onDone: () => void;
}

/** A handwritten note on a mark. */
export function InkPad({ quote, ink, compact, labels, onClear, onCancel, onDone, ...sheet }: InkPadProps) {
  // In the compact form the size is left to the default of `Button`.
  const size = compact ? undefined : "sm";
  return (
    <div
      data-testid="ink-pad"
      className="ink-pad"
      data-paper={usePaper()}
      data-compact={flagAttr(compact)}
      data-interactive=""
      style={cssVars({ "--ink-color": ink })}
    >
      <p className="ink-pad-quote">{quote}</p>
      <div data-testid="ink-pad-sheet" className="ink-pad-sheet">
        <InkSheet className="ink-pad-ink" {...sheet} />
      </div>
      <div className="ink-pad-foot">
        <Button variant="text" size={size} className="ink-pad-clear" data-testid="ink-pad-clear" onClick={onClear}>
          {labels.clear}
        </Button>
        <Button variant="text" size={size} data-testid="ink-pad-cancel" onClick={onCancel}>
          {labels.cancel}
        </Button>
        <Button variant="primary" size={size} data-testid="ink-pad-done" onClick={onDone}>
          {labels.done}
        </Button>
      </div>
    </div>
  );
}

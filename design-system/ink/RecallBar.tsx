/*
 * Fills a `PageBar` in two ways: with the progress of a recall round and its two buttons, or with
 * a short notice and one button. Neither keeps state; finished texts come in and clicks go out
 * through the callbacks.
 */
import { Icon } from "../foundations/Icon.tsx";
import { PageBar } from "./PageBar.tsx";

/**
 * Narrower than what `PageBar` takes: "above-bottom" can't be asked for here.
 */
type Place = "top" | "bottom";

export interface RecallBarProps {
  label: string;
  /**
   * A finished text such as "2 / 12"; the bar doesn't count.
   */
  count: string;
  doneLabel: string;
  place: Place;
  onDone: () => void;
  onClose: () => void;
  closeLabel: string;
}

/** How a round of recall stands. */
export function RecallBar({ label, count, doneLabel, place, onDone, onClose, closeLabel }: RecallBarProps) {
  return (
    <PageBar testId="recall-bar" place={place}>
      <Icon name="eye-off" size={14} />
      <span className="u-label">{label}</span>
      <span className="recall-bar-count">{count}</span>
      <button
        type="button"
        data-testid="recall-bar-done"
        className="page-bar-btn corvane-ia corvane-hit"
        data-once=""
        onClick={onDone}
      >
        {doneLabel}
      </button>
      <button
        type="button"
        data-testid="recall-bar-close"
        className="page-bar-close corvane-ia corvane-hit"
        title={closeLabel}
        aria-label={closeLabel}
        onClick={onClose}
      >
        <Icon name="x" size={14} />
      </button>
    </PageBar>
  );
}

export interface RecallToastProps {
  text: string;
  checkLabel: string;
  place: Place;
  onCheck: () => void;
}

export function RecallToast({ text, checkLabel, place, onCheck }: RecallToastProps) {
  // `isStatus` gives the notice the role of a status, so that it is read aloud. `RecallBar` goes
  // without it, and its count changes silently.
  return (
    <PageBar testId="recall-toast" place={place} isStatus>
      <span>{text}</span>
      <button
        type="button"
        data-testid="recall-toast-check"
        className="page-bar-btn corvane-ia corvane-hit"
        onClick={onCheck}
      >
        {checkLabel}
      </button>
    </PageBar>
  );
}

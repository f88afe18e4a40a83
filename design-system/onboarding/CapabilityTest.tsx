/*
 * Shows how a model did in a set of checks: a row for each probe, a button to run them, a note and
 * some advice. It runs nothing itself; `onRun` reports the click, and the progress comes back
 * through new props. The state of the whole and the states of the rows are separate, and neither
 * is worked out from the other here.
 */
import type { ComponentProps } from "react";
import { flagAttr, mergeClassNames, mergeDefaults } from "../foundations/markup.ts";
import { usePaperOr } from "../foundations/PaperContext.ts";

/**
 * `label` is the React key of a row, so two probes must not share one.
 */
export interface CapabilityProbeRow {
  label: string;
  /** The feature that needs the model to do this. */
  feature: string;
  /** What the model is asked. */
  ask: string;
  state?: "idle" | "run" | "pass" | "fail" | "skip";
  /**
   * Goes only into attributes for the style. The text on screen is `verdictLabel`, so a verdict
   * without a label shows no words.
   */
  verdict?: "Good" | "Usable" | "Weak" | "No reply";
  verdictLabel?: string;
  detail?: string;
  /** What the model answered. */
  raw?: string;
  timing?: string;
}

export type CapabilityState = "idle" | "testing" | "ok" | "weak" | "empty" | "fail";

export interface CapabilityTestProps extends ComponentProps<"div"> {
  thirdCase?: "coloring" | "chat";
  state: CapabilityState;
  probes?: readonly CapabilityProbeRow[];
  runLabel: string;
  /** Stands beside the button once all is well, as `note` does in every other state. */
  okNote?: string;
  note?: string;
  advice?: string;
  onRun: () => void;
  paper?: string;
}

/**
 * The casts keep the wider types: without them `thirdCase` would be any string and the empty list
 * would have no row type.
 */
const DEFAULTS = { thirdCase: "coloring" as "coloring" | "chat", probes: [] as readonly CapabilityProbeRow[] };

export function CapabilityTest(props: CapabilityTestProps) {
  // What is left in `rest` goes on the outer element before the component's own attributes. A
  // caller can therefore replace the test id, but not `data-state`, `data-third` or `data-paper`.
  // `className` is taken out so that it is merged and not overwritten.
  const { thirdCase, state, probes, runLabel, okNote, note, advice, onRun, paper, className, ...rest } = mergeDefaults(
    props,
    DEFAULTS,
  );
  // During a test the button loses its click handler but is not disabled, so it can keep the focus
  // while a second click starts nothing.
  const isTesting = state === "testing";
  // There is no fallback between the two: in the state "ok" without an `okNote`, nothing is shown
  // even if `note` is set.
  const shownNote = state === "ok" ? okNote : note;
  return (
    <div
      data-testid="capability-test"
      {...rest}
      className={mergeClassNames("ct", className)}
      data-state={state}
      data-third={thirdCase}
      data-paper={usePaperOr(paper)}
    >
      <div className="ct-list">
        {probes.map((probe) => (
          <CapabilityProbe key={probe.label} probe={probe} />
        ))}
      </div>
      <div className="ct-actions">
        <button
          type="button"
          data-testid="capability-run"
          className="ct-run corvane-ia"
          aria-busy={isTesting || undefined}
          onClick={isTesting ? undefined : onRun}
        >
          {runLabel}
        </button>
        {shownNote && (
          <span data-testid="capability-note" className="ct-msg" role="status">
            {shownNote}
          </span>
        )}
      </div>
      {advice && (
        <div data-testid="capability-advice" className="ct-advice">
          {advice}
        </div>
      )}
    </div>
  );
}

export function CapabilityProbe({ probe }: { probe: CapabilityProbeRow }) {
  // A row without a state counts as not yet run. `detail` and `raw` are left out when empty, but
  // the elements for verdict and timing are always there, so a test can find them before there is
  // a result.
  const { label, feature, ask, state = "idle", verdict, verdictLabel, detail, raw, timing } = probe;
  return (
    <div data-testid="capability-probe" className="ct-row" data-state={state} data-verdict={verdict}>
      <span className="ct-dot" aria-hidden="true" />
      <div className="ct-body">
        <div className="ct-head">
          <span className="u-text-sm">{label}</span>
          <span className="u-tag">{feature}</span>
        </div>
        <span className="u-hint" data-quote={flagAttr(true)}>
          {ask}
        </span>
        {detail && (
          <span data-testid="capability-detail" className="ct-detail">
            {detail}
          </span>
        )}
        {raw && (
          <span data-testid="capability-raw" className="ct-raw">
            {raw}
          </span>
        )}
      </div>
      <span data-testid="capability-verdict" className="ct-verdict" data-verdict={verdict}>
        {verdictLabel}
      </span>
      <span data-testid="capability-timing" className="ct-timing">
        {timing}
      </span>
    </div>
  );
}

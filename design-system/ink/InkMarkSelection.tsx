/*
 * Draws the editing layer of a selected mark from the rectangles of its lines: a band on each
 * line, the word for a look-up, handles at the ends and a bar of actions. The caller owns the
 * selection and its callbacks, and nothing is remembered here. Position travels as CSS variables,
 * so a new set of `rects` moves all the parts together. Presses go back out through the callbacks
 * of `InkSelection`.
 */
import type { PointerEvent } from "react";
import { Icon } from "../foundations/Icon.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { swallow } from "../interaction/swallow.ts";
import { InkColorDots } from "./InkColorDots.tsx";
import type { InkMarkKind } from "./InkMarkView.tsx";
import { type InkRect, inkRectKey, inkRectVars } from "./inkRect.ts";

type RangeEnd = "start" | "end";

/**
 * `InkMarkSelection` itself uses `ends`, `pick` and `onHandleDown`; the whole object is also
 * spread into the bar, which takes the colours, actions and labels from it.
 */
export interface InkSelection {
  /** Which ends of the mark lie on this page. */
  ends: Record<RangeEnd, boolean>;
  /** Where the word stands that a look-up would take. */
  pick: readonly InkRect[];
  /** The colours of the palette. */
  colors: readonly string[];
  onColor: (color: string) => void;
  /**
   * Reports only the press that starts a drag, with the end it began on. Following the pointer and
   * changing the mark are up to the caller.
   */
  onHandleDown: (end: RangeEnd, event: PointerEvent) => void;
  /** Left out where notes can't be written, as `onLookup` is where words can't be looked up. */
  onNote?: () => void;
  onLookup?: () => void;
  onDelete: () => void;
  labels: { note: string; lookUp: string; remove: string };
}

interface InkMarkSelectionProps {
  mark: InkMarkKind;
  ink: string;
  rects: readonly InkRect[];
  selection: InkSelection;
}

/** What makes a mark editable: its ends to be dragged, and a bar of what can be done with it. */
export function InkMarkSelection({ mark, ink, rects, selection }: InkMarkSelectionProps) {
  const { ends, pick, onHandleDown } = selection;
  // The rectangles must be in reading order, since the first one places the start and the last one
  // the end. A mark on a single line has the same rectangle for both.
  const [first, last] = [rects[0], rects.at(-1)];
  // With no rectangles there is nothing to place the handles or the bar by, so the whole layer is
  // left out, `pick` included.
  if (!first || !last) return null;
  return (
    <>
      {rects.map((rect) => (
        <span
          key={inkRectKey(rect)}
          data-testid="ink-mark-band"
          className="ink-mark-band ink-at"
          style={inkRectVars(rect)}
        />
      ))}
      {pick.map((rect) => (
        <span
          key={inkRectKey(rect)}
          data-testid="ink-mark-pick"
          className="ink-mark-pick ink-at"
          style={inkRectVars(rect)}
        />
      ))}
      {mark !== "link" && ends.start && <InkHandle end="start" x={first.x} line={first} onDown={onHandleDown} />}
      {mark !== "link" && ends.end && <InkHandle end="end" x={last.x + last.w} line={last} onDown={onHandleDown} />}
      <InkMarkBar ink={ink} first={first} last={last} {...selection} />
    </>
  );
}

/**
 * `x` is given apart from `line` because the two ends use different edges: the start takes the
 * left edge of its line, the end the right one. A last line with x 0 and w 70 puts the end handle
 * at 70.
 */
interface InkHandleProps {
  end: RangeEnd;
  x: number;
  line: InkRect;
  onDown: InkSelection["onHandleDown"];
}

/**
 * Drawn twice in the same box, first as the edge and then as the core, so the core is painted on
 * top. The two must share one path to stay aligned.
 */
const KNOB_PATH = "M10 4 L5 20 L10 36";

function InkHandle({ end, x, line: { y, h }, onDown }: InkHandleProps) {
  return (
    <span
      data-testid={`ink-handle-${end}`}
      className="ink-handle"
      data-end={end}
      data-interactive=""
      style={cssVars({ "--ink-x": `${x}px`, "--ink-y": `${y}px`, "--ink-h": `${h}px` })}
      onPointerDown={(event) => onDown(end, event)}
    >
      <svg className="ink-handle-knob" viewBox="0 0 15 40" preserveAspectRatio="none" aria-hidden="true">
        <path className="knob-edge" d={KNOB_PATH} />
        <path className="knob-core" d={KNOB_PATH} />
      </svg>
    </span>
  );
}

/** The height of the bar with its distance from the line. */
const BAR_ROOM_PX = 52;

interface InkMarkBarProps extends InkSelection {
  ink: string;
  first: InkRect;
  last: InkRect;
}

function InkMarkBar({ ink, first, last, colors, onColor, onNote, onLookup, onDelete, labels }: InkMarkBarProps) {
  // The bar goes above the first line if there is room, otherwise below the last, so that it
  // doesn't cover the mark's own lines. A first line at y 10 puts it below and one at 110 above;
  // exactly 52 is still enough for above.
  const isBelow = first.y < BAR_ROOM_PX;
  return (
    <div
      className="ink-mark-bar-slot ink-at"
      data-bar=""
      data-below={flagAttr(isBelow)}
      data-paper={usePaper()}
      data-interactive=""
      style={inkRectVars(isBelow ? last : first)}
    >
      <div data-testid="ink-mark-bar" className="ink-mark-bar" data-hit-flush="">
        <InkColorDots testIdPrefix="ink-mark-color" colors={colors} value={ink} onColor={onColor} />
        <InkMarkAction kind="note" icon="sticky-note" label={labels.note} onAct={onNote} />
        <InkMarkAction kind="lookup" icon="book-open" label={labels.lookUp} onAct={onLookup} />
        <InkMarkAction kind="delete" icon="trash-2" label={labels.remove} onAct={onDelete} />
      </div>
    </div>
  );
}

interface InkMarkActionProps {
  kind: "note" | "lookup" | "delete";
  icon: string;
  label: string;
  onAct?: () => void;
}

/**
 * Without `onAct` no button is drawn, which is how an action that isn't on offer disappears from
 * the bar.
 */
function InkMarkAction({ kind, icon, label, onAct }: InkMarkActionProps) {
  return (
    onAct && (
      <button
        type="button"
        data-testid={`ink-${kind}`}
        className="ink-mark-action corvane-ia corvane-hit"
        data-icon={kind}
        onClick={(event) => {
          // Keeps the click from reaching the page under the mark, which would otherwise react to
          // it too.
          swallow(event);
          onAct();
        }}
      >
        <Icon name={icon} size={14} />
        {label}
      </button>
    )
  );
}

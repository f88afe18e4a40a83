import type { MouseEvent } from "react";
import { actionLabel } from "../foundations/actionLabel.ts";
import { Icon } from "../foundations/Icon.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { swallow } from "../interaction/swallow.ts";
import { InkMarkSelection, type InkSelection } from "./InkMarkSelection.tsx";
import { type InkRecall, InkRecallLayer } from "./InkRecallLayer.tsx";
import { type InkRect, inkRectKey, inkRectVars, onlyFirst } from "./inkRect.ts";

/** `vocab` is a word of the vocabulary, which only recall covers. */
export type InkMarkKind = "circle" | "underline" | "link" | "highlight" | "vocab";

export interface InkMarkViewProps {
  mark: InkMarkKind;
  /** The mark's colour, written as CSS. */
  ink: string;
  /** The lines that the mark covers, in reading order; at least one. */
  rects: readonly InkRect[];
  /** The strokes of a highlighter, as paths with their widths, in px. */
  washes?: readonly { d: string; w: number }[];
  /** Whether the mark has a handwritten note. */
  noted?: boolean;
  onOpen?: () => void;
  /** Is given the place of the press in the window. Without this, the mark lets clicks through. */
  onSelect?: (at: { x: number; y: number }) => void;
  selection?: InkSelection | null;
  /** The marked text, unless it is covered. */
  text?: string;
  labels: { select: string; handwritten: string };
  recall?: InkRecall | null;
}

/** One mark of a pen, drawn over the text it belongs to. */
export function InkMarkView({
  mark,
  ink,
  rects,
  washes = [],
  noted,
  onOpen,
  onSelect,
  selection,
  text,
  labels,
  recall,
}: InkMarkViewProps) {
  return (
    <span
      data-testid="ink-mark"
      className="ink-mark u-contents"
      data-mark={mark}
      style={cssVars({ "--ink-color": ink })}
    >
      {mark === "highlight" && <InkHighlightWashes washes={washes} />}
      {mark === "circle" && <InkLoop rects={rects} />}
      {(mark === "underline" || mark === "link") && <InkSquiggle mark={mark} rects={rects} />}
      {recall && <InkRecallLayer mark={mark} rects={rects} recall={recall} />}
      {mark !== "vocab" && <InkHitButtons rects={rects} title={labels.select} text={text} onSelect={onSelect} />}
      {noted && <InkNoteBadge rect={rects.at(-1)} label={labels.handwritten} onOpen={onOpen} />}
      {selection && <InkMarkSelection mark={mark} ink={ink} rects={rects} selection={selection} />}
    </span>
  );
}

function InkHighlightWashes({ washes }: Required<Pick<InkMarkViewProps, "washes">>) {
  return washes.map(({ d, w }) => (
    <svg
      key={d}
      data-testid="ink-mark-wash"
      className="ink-mark-wash"
      aria-hidden="true"
      style={cssVars({ "--ink-wash-w": `${w}px` })}
    >
      <path d={d} />
    </svg>
  ));
}

/** The shapes of a circle, drawn in a box of 100 by 40. Over several lines it is one loop, broken where they end. */
const INK_LOOP_PATHS = {
  whole: "M3 4 C 35 3, 65 5, 97 4 L 97 37 C 65 38, 35 36, 3 37 Z",
  head: "M100 4 C 60 3, 30 5, 3 4 L 3 37 C 30 38, 60 36, 100 37",
  mid: "M0 4 C 40 3, 70 5, 100 4 M0 37 C 40 38, 70 36, 100 37",
  tail: "M0 4 C 40 3, 70 5, 97 4 L 97 37 C 70 38, 40 36, 0 37",
};

function loopPiece(line: number, lines: number): keyof typeof INK_LOOP_PATHS {
  if (lines === 1) return "whole";
  if (line === 0) return "head";
  return line === lines - 1 ? "tail" : "mid";
}

function InkLoop({ rects }: Pick<InkMarkViewProps, "rects">) {
  return rects.map((rect, line) => (
    <span
      key={inkRectKey(rect)}
      data-testid="ink-mark-loop"
      className="ink-mark-seg ink-at"
      data-mark="circle"
      style={inkRectVars(rect)}
    >
      <svg viewBox="0 0 100 40" preserveAspectRatio="none" aria-hidden="true">
        <path d={INK_LOOP_PATHS[loopPiece(line, rects.length)]} />
      </svg>
    </span>
  ));
}

const INK_SQUIGGLE_PATH = "M1 5 C 20 3, 40 6, 60 4 S 90 3, 99 5";

function InkSquiggle({ mark, rects }: Pick<InkMarkViewProps, "mark" | "rects">) {
  return rects.map((rect) => (
    <span key={inkRectKey(rect)} className="ink-mark-seg ink-at" data-mark={mark} style={inkRectVars(rect)}>
      <svg viewBox="0 0 100 8" preserveAspectRatio="none" aria-hidden="true">
        <path d={INK_SQUIGGLE_PATH} />
      </svg>
    </span>
  ));
}

type InkHitButtonsProps = Pick<InkMarkViewProps, "rects" | "text" | "onSelect"> & { title: string };

function InkHitButtons({ rects, title, text, onSelect }: InkHitButtonsProps) {
  const select = (event: MouseEvent) => {
    swallow(event);
    onSelect?.({ x: event.clientX, y: event.clientY });
  };
  return rects.map((rect, line) => (
    <button
      key={inkRectKey(rect)}
      type="button"
      data-testid="ink-mark-hit"
      className="ink-mark-hit ink-at corvane-ia"
      data-off={flagAttr(!onSelect)}
      data-swipes=""
      disabled={!onSelect}
      title={title}
      aria-label={actionLabel(title, text)}
      {...onlyFirst(line)}
      style={inkRectVars(rect)}
      onClick={select}
    />
  ));
}

interface InkNoteBadgeProps {
  rect: InkRect | undefined;
  label: string;
  onOpen?: () => void;
}

function InkNoteBadge({ rect, label, onOpen }: InkNoteBadgeProps) {
  const paper = usePaper();
  return (
    rect && (
      <span className="ink-mark-corner ink-at" data-paper={paper} style={inkRectVars(rect)}>
        <button
          type="button"
          data-testid="ink-mark-badge"
          className="ink-mark-badge corvane-ia corvane-hit"
          aria-label={label}
          title={label}
          onClick={onOpen}
        >
          <Icon name="pen-line" size={12} />
        </button>
      </span>
    )
  );
}

/*
 * Lays the controls for recalling a word over its lines. While the word is hidden, each line is a
 * button that uncovers it; otherwise each can be a button to look at what was written. An eye at
 * the last line goes with either state. Whether the word is hidden is the caller's to keep:
 * presses are only reported, and the layer changes when `recall` does.
 */
import { actionLabel } from "../foundations/actionLabel.ts";
import { Icon } from "../foundations/Icon.tsx";
import { flagAttr } from "../foundations/markup.ts";
import { swallow } from "../interaction/swallow.ts";
import type { InkMarkKind } from "./InkMarkView.tsx";
import { type InkRect, inkRectKey, inkRectVars, onlyFirst } from "./inkRect.ts";

export interface InkRecall {
  /** Whether the word is covered. */
  hidden: boolean;
  /** The sentence with a gap for the word, by which those who hear the page know it. */
  place?: string;
  /** What the reader wrote for the word; empty for nothing. */
  answer: string;
  /**
   * Must lead to `hidden` being false in the next props, as the cover doesn't go away by itself.
   */
  onReveal: () => void;
  /** Shows what was written beside the word. */
  onLook?: () => void;
  /** Covers the word or shows it. */
  onEye?: () => void;
  labels: { cover: string; look: string; show: string; hide: string };
}

interface InkRecallLayerProps {
  mark: InkMarkKind;
  rects: readonly InkRect[];
  recall: InkRecall;
}

/**
 * Cover and look buttons take the same places, so only one kind is rendered at a time.
 */
export function InkRecallLayer(props: InkRecallLayerProps) {
  return (
    <>
      {props.recall.hidden ? <InkCoverButtons {...props} /> : <InkLookButtons {...props} />}
      <InkRecallEye {...props} />
    </>
  );
}

/**
 * One button for each line, all of them uncovering the whole word. The answer is written on the
 * first line only, but is part of the spoken label of each. An empty answer is filtered out, so
 * the label doesn't end in a stray ". ".
 */
function InkCoverButtons({ mark, rects, recall: { answer, place, labels, onReveal } }: InkRecallLayerProps) {
  return rects.map((rect, line) => (
    <button
      key={inkRectKey(rect)}
      type="button"
      data-testid="ink-mark-cover"
      className="ink-mark-cover ink-at corvane-ia"
      data-mark={mark}
      data-swipes=""
      title={labels.cover}
      aria-label={[actionLabel(labels.cover, place), answer].filter(Boolean).join(". ")}
      {...onlyFirst(line)}
      style={inkRectVars(rect)}
      onClick={(event) => {
        // Without this the page below would get the click too.
        swallow(event);
        onReveal();
      }}
    >
      {line === 0 && answer !== "" && <span className="ink-mark-answer">{answer}</span>}
    </button>
  ));
}

/**
 * Without `onLook` nothing is drawn, so an uncovered word leaves the mark's own buttons free to be
 * pressed.
 */
function InkLookButtons({ rects, recall: { place, onLook, labels } }: InkRecallLayerProps) {
  return (
    onLook &&
    rects.map((rect, line) => (
      <button
        key={inkRectKey(rect)}
        type="button"
        data-testid="ink-mark-look"
        className="ink-mark-look ink-at corvane-ia"
        data-swipes=""
        title={labels.look}
        aria-label={actionLabel(labels.look, place)}
        {...onlyFirst(line)}
        style={inkRectVars(rect)}
        onClick={(event) => {
          swallow(event);
          onLook();
        }}
      />
    ))
  );
}

function InkRecallEye({ rects, recall: { hidden, place, onEye, labels } }: InkRecallLayerProps) {
  // Undefined when there are no lines yet; the eye is left out then, as it is without `onEye`.
  const last = rects.at(-1);
  if (!last || !onEye) return null;
  // The label names what a press will do and not the present state: a hidden word gets `show`.
  const label = hidden ? labels.show : labels.hide;
  return (
    <span className="ink-mark-corner ink-at" style={inkRectVars(last)}>
      <button
        type="button"
        data-testid="ink-mark-eye"
        className="ink-mark-eye corvane-ia corvane-hit"
        data-shut={flagAttr(hidden)}
        title={label}
        aria-label={actionLabel(label, place)}
        onClick={(event) => {
          swallow(event);
          onEye();
        }}
      >
        <Icon name={hidden ? "eye" : "eye-off"} size={12} />
      </button>
    </span>
  );
}

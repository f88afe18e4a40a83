/*
 * Shows a sentence with a gap and takes the missing word, either typed or written by hand. Draft,
 * mode and strokes all belong to the parent: they come in as props, and each change goes out
 * through a callback. The form catches keys and submission for everything inside it, so Escape,
 * Enter and the buttons end in `onCancel` or `onSave`. A sheet has to be there for the choice of
 * modes to appear; without one the text field is shown, whatever the mode says.
 */
import { type KeyboardEvent, useEffect, useRef } from "react";
import { SegmentedControl } from "../controls/SegmentedControl.tsx";
import { Button } from "../foundations/Button.tsx";
import { cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { InkSheet, type InkSheetProps } from "./InkSheet.tsx";

export type RecallAnswerMode = "type" | "write";

/**
 * The three picked fields are what `InkSheet` draws and listens with, so they can be handed on to
 * it unchanged.
 */
export interface RecallSheet extends Pick<InkSheetProps, "strokes" | "live" | "sheetEvents"> {
  /** What the handwriting reads as. */
  recognized: string;
  /** Shown as long as no handwriting can be read. */
  status?: string;
  onClear: () => void;
}

export interface RecallAnswerProps {
  /** The sentence around the covered word. */
  before: string;
  after: string;
  /** The width of the word in characters. */
  gapCh: number;
  draft: string;
  onDraft: (text: string) => void;
  mode: RecallAnswerMode;
  onMode: (mode: RecallAnswerMode) => void;
  /** Left out where handwriting can't be read. */
  sheet?: RecallSheet;
  /**
   * Marks the form for the stylesheet and leaves the save button at the default size of `Button`;
   * otherwise that button is "sm".
   */
  compact?: boolean;
  /**
   * Holds back `onSave` while an answer is being saved. Cancelling, typing and switching the mode
   * still work.
   */
  busy?: boolean;
  labels: Record<"type" | "write" | "placeholder" | "readsAs" | "clear" | "cancel" | "save", string>;
  onCancel: () => void;
  onSave: () => void;
}

/** The card on which a covered word is written. */
export function RecallAnswer({
  before,
  after,
  gapCh,
  draft,
  onDraft,
  mode,
  onMode,
  sheet,
  compact,
  busy,
  labels,
  onCancel,
  onSave,
}: RecallAnswerProps) {
  // Sits on the form, so it hears keys that bubble up from the field and the buttons alike.
  const answerWithKeys = (event: KeyboardEvent) => {
    // The flag is read from the native event, as React's own keyboard event doesn't carry it.
    // Without this line, an Escape meant for the input method would close the card.
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Escape") onCancel();
  };
  return (
    <form
      data-testid="recall-answer"
      className="recall-answer"
      data-compact={flagAttr(compact)}
      data-paper={usePaper()}
      data-interactive=""
      onKeyDown={answerWithKeys}
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load a page.
        event.preventDefault();
        // Enter in the field submits too, so the check stands here and not just on the button.
        if (!busy) onSave();
      }}
    >
      {sheet && (
        <SegmentedControl
          testIdPrefix="recall-answer-mode"
          options={[
            { id: "type", label: labels.type },
            { id: "write", label: labels.write },
          ]}
          value={mode}
          onChange={onMode}
        />
      )}
      <p data-testid="recall-answer-context" className="recall-answer-context">
        {before}
        <span
          data-testid="recall-answer-gap"
          className="recall-answer-gap"
          style={cssVars({ "--recall-gap-ch": String(gapCh) })}
        />
        {after}
      </p>
      {sheet && mode === "write" ? (
        <RecallAnswerSheet {...sheet} readsAs={labels.readsAs} clearLabel={labels.clear} />
      ) : (
        <RecallAnswerInput draft={draft} placeholder={labels.placeholder} onDraft={onDraft} />
      )}
      <div className="recall-answer-foot">
        <button
          type="button"
          data-testid="recall-answer-cancel"
          className="page-bar-btn corvane-ia corvane-hit"
          onClick={onCancel}
        >
          {labels.cancel}
        </button>
        <Button
          type="submit"
          variant="primary"
          size={compact ? undefined : "sm"}
          busy={busy}
          data-testid="recall-answer-save"
        >
          {labels.save}
        </Button>
      </div>
    </form>
  );
}

interface RecallAnswerInputProps extends Pick<RecallAnswerProps, "draft" | "onDraft"> {
  placeholder: string;
}

function RecallAnswerInput({ draft, placeholder, onDraft }: RecallAnswerInputProps) {
  const ref = useRef<HTMLInputElement>(null);
  // Runs once for each mount, so the field also takes the focus when the mode goes from "write"
  // back to "type". The page behind must not jump, hence `preventScroll`.
  useEffect(() => ref.current?.focus({ preventScroll: true }), []);
  return (
    <input
      ref={ref}
      data-testid="recall-answer-input"
      className="recall-answer-input"
      autoComplete="off"
      autoCapitalize="off"
      spellCheck={false}
      aria-label={placeholder}
      placeholder={placeholder}
      value={draft}
      onChange={(event) => onDraft(event.target.value)}
    />
  );
}

interface RecallAnswerSheetProps extends RecallSheet {
  readsAs: string;
  clearLabel: string;
}

/**
 * What is left in `sheet` after the named props are taken out is what `InkSheet` needs. A status
 * takes the place of the "reads as" label and empties the output, so that an old reading never
 * stands beside it.
 */
function RecallAnswerSheet({ recognized, status, readsAs, clearLabel, onClear, ...sheet }: RecallAnswerSheetProps) {
  return (
    <>
      <InkSheet testId="recall-answer-sheet" className="recall-answer-sheet" {...sheet} />
      <div className="recall-answer-read-row">
        <span className="recall-answer-reads">
          {status ?? readsAs}{" "}
          <output data-testid="recall-answer-read" className="recall-answer-read">
            {status ? "" : recognized}
          </output>
        </span>
        <button
          type="button"
          data-testid="recall-answer-clear"
          className="page-bar-link corvane-ia corvane-hit"
          onClick={onClear}
        >
          {clearLabel}
        </button>
      </div>
    </>
  );
}

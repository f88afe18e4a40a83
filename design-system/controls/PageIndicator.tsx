/*
 * Shows the current and the total page on a button that turns into a number field when pressed.
 * `PageIndicator` only picks between the disabled form and the working one, so the editing state
 * exists just while the page is known. The field keeps its own draft and, on Enter with a number,
 * first says that it closes and then which page was asked for; moving there is up to the caller.
 */
import { useEffect, useRef, useState } from "react";
import { usePaper } from "../foundations/PaperContext.ts";
import { useReturnedFocus } from "../interaction/useReturnedFocus.ts";

export interface PageIndicatorProps {
  currentPage: number;
  /**
   * 0 or less counts as not known and shows as a dash: page 7 then reads "7 / —".
   */
  totalPages: number;
  /**
   * Gets whatever whole number was typed, 0 and numbers beyond the last page included, so the
   * range is the receiver's to check.
   */
  onGoToPage: (page: number) => void;
  testId?: string;
  inputTestId?: string;
  variant?: "nav";
}

const UNKNOWN = "—";

/** Where the reader is in the book. A click on it asks for another page, which its user gives the focus to. */
export function PageIndicator(props: PageIndicatorProps) {
  // Called before the early return, because hooks must run in the same order when the page becomes
  // known.
  const paper = usePaper();
  if (props.currentPage > 0) return <PageIndicatorControl {...props} />;
  return (
    <button
      type="button"
      data-testid="page-indicator"
      data-instance={props.testId}
      data-variant={props.variant}
      data-paper={paper}
      className="page-indicator corvane-ia"
      disabled
    >
      {UNKNOWN} / {UNKNOWN}
    </button>
  );
}

export function PageIndicatorControl({
  currentPage,
  totalPages,
  onGoToPage,
  testId,
  inputTestId,
  variant,
}: PageIndicatorProps) {
  const paper = usePaper();
  const [editing, setEditing] = useState(false);
  const { ref, returnFocus } = useReturnedFocus<HTMLButtonElement>();
  if (editing) {
    // A blur has already moved the focus elsewhere, and after a submit the caller places it, so
    // only an edit given up by key returns it to the button.
    const close = (byKey: boolean) => {
      if (byKey) returnFocus();
      setEditing(false);
      document.getSelection()?.removeAllRanges();
    };
    return <PageJumpInput initialPage={currentPage} onSubmit={onGoToPage} onClose={close} testId={inputTestId} />;
  }
  return (
    <button
      ref={ref}
      type="button"
      data-testid="page-indicator"
      data-instance={testId}
      data-variant={variant}
      data-paper={paper}
      className="page-indicator corvane-ia"
      onClick={() => setEditing(true)}
    >
      {currentPage} / {totalPages > 0 ? totalPages : UNKNOWN}
    </button>
  );
}

export interface PageJumpInputProps {
  initialPage: number;
  onSubmit: (page: number) => void;
  onClose: (byKey: boolean) => void;
  testId?: string;
}

export function PageJumpInput({ initialPage, onSubmit, onClose, testId }: PageJumpInputProps) {
  const [draft, setDraft] = useState(String(initialPage));
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // Selecting the old number as well lets the first digit typed replace it.
    input.current?.focus();
    input.current?.select();
  }, []);
  return (
    <input
      ref={input}
      type="text"
      inputMode="numeric"
      data-testid={testId}
      className="page-jump-input"
      aria-label={String(initialPage)}
      value={draft}
      onChange={(event) => setDraft(event.target.value)}
      onBlur={() => onClose(false)}
      onKeyDown={(event) => {
        if (event.nativeEvent.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
        event.preventDefault();
        // Escape and a text that doesn't start with a number both give NaN, which closes the field
        // without a submit. "12" and "12a" both give 12.
        const page = event.key === "Enter" ? Number.parseInt(draft, 10) : Number.NaN;
        onClose(Number.isNaN(page));
        if (!Number.isNaN(page)) onSubmit(page);
      }}
    />
  );
}

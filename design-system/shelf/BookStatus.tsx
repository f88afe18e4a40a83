/*
 * Shows the state of a book on its card, as a progress row when it is ready and otherwise as a
 * note with an icon. `BookStatus` makes that choice and hands over to one of the two parts, which
 * can also be used alone.
 */
import type { ReactNode } from "react";
import { iconCssUrl } from "../foundations/icons.ts";
import { cssVars } from "../foundations/markup.ts";

/**
 * A new state needs an entry in the note lookup of `BookStatus`, and gets the note instead of the
 * progress row unless the condition there is changed.
 */
export type BookState = "processing" | "error" | "ready";

export interface BookStatusProps {
  state: BookState;
  /** A whole number from 0 to 100. */
  progress: number;
  processingLabel: string;
  errorLabel: string;
  /** Stands before the percentage of a book that is ready. */
  children?: ReactNode;
}

/** How far the reader is, or what keeps the book from being read. */
export function BookStatus({ state, progress, processingLabel, errorLabel, children }: BookStatusProps) {
  // Picks the text by state. Ready has none, since the note is not rendered then.
  const note = { processing: processingLabel, error: errorLabel, ready: undefined }[state];
  return (
    <div className="u-contents" data-testid="book-status">
      {state === "ready" ? (
        <BookProgressRow progress={progress}>{children}</BookProgressRow>
      ) : (
        <BookStatusNote state={state} label={note} />
      )}
    </div>
  );
}

export function BookStatusNote({ state, label }: { state: "processing" | "error"; label?: string }) {
  // Anything but processing gets the warning sign, which by the type can only be an error.
  const icon = state === "processing" ? "loader" : "triangle-alert";
  return (
    <div className="book-status-note" data-state={state}>
      <span className="book-status-icon" aria-hidden="true" style={cssVars({ "--icon": iconCssUrl(icon) })} />
      <span>{label}</span>
    </div>
  );
}

/**
 * The number is used as it comes, without clamping or rounding: 37 gives the text "37%" and sets
 * the fill's custom property to the same "37%".
 */
export function BookProgressRow({ progress, children }: { progress: number; children?: ReactNode }) {
  return (
    <div className="book-status">
      <div className="book-status-row">
        <span className="book-status-leading">{children}</span>
        <span data-testid="book-progress" className="book-status-percent">
          {`${progress}%`}
        </span>
      </div>
      <div className="book-status-track">
        <div
          data-testid="book-progress-fill"
          className="book-status-fill"
          style={cssVars({ "--book-progress": `${progress}%` })}
        />
      </div>
    </div>
  );
}

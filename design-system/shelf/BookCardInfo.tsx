import { type ReactNode, type Ref, useId } from "react";
import { EditableTitle, type EditableTitleHandle } from "../controls/EditableTitle.tsx";
import { cssUrl, cssVars, flagAttr } from "../foundations/markup.ts";
import { usePaper } from "../foundations/PaperContext.ts";
import { swallow } from "../interaction/swallow.ts";
import { type BookState, BookStatus } from "./BookStatus.tsx";

/** A way to study the book, offered on its card. */
export interface BookCardAct {
  label: string;
  count: number;
  onClick: () => void;
}

export interface BookCardActsProps {
  vocab: BookCardAct;
  /** `help` is the text of its tooltip. */
  recall?: (BookCardAct & { help: string }) | null;
}

export interface BookCardStore {
  label: string;
  tooltip: string;
  iconUrl: string;
}

export interface BookCardInfoProps {
  title: string;
  /** The book's language. */
  language?: string;
  onRename?: (title: string) => void;
  /** Says what a press on the title does. */
  renameLabel?: string;
  /** For menus that start the renaming. */
  titleRef?: Ref<EditableTitleHandle>;
  author?: string | null;
  /** A whole number from 0 to 100. */
  progress: number;
  state: BookState;
  processingLabel: string;
  errorLabel: string;
  speak?: ReactNode;
  languageLabel: string;
  /** Where the book is kept. */
  store?: BookCardStore;
  /** Puts the text under the cover, which is narrow then, and not beside it. */
  stack?: boolean;
  /** The size of the title in the stacked layout, in px. */
  titleSize?: number;
  acts?: BookCardActsProps;
  hovered?: boolean;
}

/** The text of a book's card. */
export function BookCardInfo({
  title,
  language,
  onRename,
  renameLabel,
  titleRef,
  author,
  progress,
  state,
  processingLabel,
  errorLabel,
  speak,
  languageLabel,
  store,
  stack = false,
  titleSize,
  acts,
  hovered,
}: BookCardInfoProps) {
  const shownActs = stack ? undefined : acts;
  const sizes =
    stack && titleSize !== undefined
      ? cssVars({ "--editable-title-size": `${titleSize}px`, "--bci-author": `${titleSize - 3}px` })
      : undefined;
  return (
    <div
      data-testid="book-card-info"
      className="book-card-info"
      data-paper={usePaper()}
      data-stack={flagAttr(stack)}
      data-acts={flagAttr(shownActs)}
      data-hovered={flagAttr(hovered)}
      style={sizes}
    >
      <EditableTitle
        ref={titleRef}
        testId="book-card-title"
        title={title}
        language={language}
        onCommit={onRename}
        editLabel={renameLabel}
        wrap={stack ? "stack" : "row"}
      />
      {stack && (
        <span data-testid="book-stack-pct" className="book-card-info-stack-pct">
          {`${progress}%`}
        </span>
      )}
      {author && (
        <div data-testid="book-author" className="book-card-info-author">
          {author}
        </div>
      )}
      {shownActs && <BookCardActs {...shownActs} />}
      {!stack && (
        <div className="u-push-down" data-wide="">
          <BookStatus state={state} progress={progress} processingLabel={processingLabel} errorLabel={errorLabel}>
            {speak}
            <span className="book-card-info-lang">{languageLabel}</span>
            {store && <BookCardStoreBadge {...store} />}
          </BookStatus>
        </div>
      )}
    </div>
  );
}

export function BookCardActs({ vocab, recall }: BookCardActsProps) {
  const hintId = useId();
  return (
    <div className="book-card-info-acts">
      <div className="book-card-info-acts-col">
        <BookCardActButton kind="vocab" testId="book-card-vocab" act={vocab} />
        {recall && <BookCardActButton kind="recall" testId="book-card-recall" act={recall} describedBy={hintId} />}
      </div>
      {recall && (
        <p id={hintId} data-testid="book-card-recall-hint" className="book-card-info-recall-hint" role="tooltip">
          {recall.help}
        </p>
      )}
    </div>
  );
}

interface BookCardActButtonProps {
  kind: "vocab" | "recall";
  testId: string;
  act: BookCardAct;
  describedBy?: string;
}

function BookCardActButton({ kind, testId, act, describedBy }: BookCardActButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="book-card-info-recall-btn corvane-ia"
      data-kind={kind}
      aria-describedby={describedBy}
      onClick={(event) => {
        // The card around it is a link that opens the book.
        swallow(event);
        act.onClick();
      }}
    >
      <span className="book-card-info-recall-icon" data-kind={kind} aria-hidden="true" />
      <span className="book-card-info-recall-label">{act.label}</span>
      {act.count > 0 && <span className="book-card-info-recall-count">{act.count}</span>}
    </button>
  );
}

function BookCardStoreBadge({ label, tooltip, iconUrl }: BookCardStore) {
  return (
    <span className="book-card-info-store" title={tooltip}>
      <BookCardInfoIcon kind="store" iconUrl={iconUrl} />
      <span>{label}</span>
    </span>
  );
}

/** A small icon in the status row of a card. */
export function BookCardInfoIcon({ kind, iconUrl }: { kind: "store" | "speak"; iconUrl: string }) {
  return (
    <span
      className="book-card-info-icon"
      data-kind={kind}
      aria-hidden="true"
      style={cssVars({ "--bci-icon": cssUrl(iconUrl) })}
    />
  );
}

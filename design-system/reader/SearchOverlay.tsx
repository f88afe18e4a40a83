/*
 * Provides the parts of a search in the book: the overlay, the field with its step buttons, and
 * the list of results. The parts don't know of each other; whoever puts them together owns the
 * query, finds the matches and keeps track of the active one. The field reports typing through
 * `onQueryChange` and steps through `onPrev` and `onNext`, and a result reports its choice through
 * `onSelect`.
 */
import type { KeyboardEvent, ReactNode, Ref } from "react";
import { mergeClassNames } from "../foundations/markup.ts";
import { SKELETON_HOST_CLASS } from "../foundations/Skeleton.tsx";
import { type MatchOffset, splitMatches } from "../foundations/splitMatches.ts";

export interface SearchOverlayProps {
  /** "full" takes the whole width in place of a side panel's. */
  size?: "full";
  tourKey?: string;
  paper?: string;
  children?: ReactNode;
}

export function SearchOverlay({ size, tourKey, paper, children }: SearchOverlayProps) {
  return (
    <div
      data-testid="search-overlay"
      className="search-overlay"
      data-size={size}
      data-paper={paper}
      data-tour-target={tourKey}
    >
      <div className={mergeClassNames(SKELETON_HOST_CLASS, "search-overlay-host")}>{children}</div>
    </div>
  );
}

interface SearchFieldKeyHandlers {
  onNext: () => void;
  onClose: () => void;
}

/** What the keys do in the search field. */
export const SEARCH_FIELD_KEYS: Record<string, (handlers: SearchFieldKeyHandlers) => void> = {
  // Only the key's name is looked up, so Enter with Shift held also goes to the next match.
  Enter: ({ onNext }) => onNext(),
  Escape: ({ onClose }) => onClose(),
};

export interface SearchFieldProps extends SearchFieldKeyHandlers {
  inputRef?: Ref<HTMLInputElement>;
  /**
   * The field shows just this value, so typing has no visible effect until the parent takes over
   * what `onQueryChange` reports.
   */
  query: string;
  onQueryChange: (query: string) => void;
  placeholder: string;
  /**
   * Stands in a polite live region, so a changed count is read aloud without moving the focus.
   */
  countLabel?: string;
  /**
   * The three buttons have no text of their own; these are their only names for a screen reader.
   */
  labels: { prev: string; next: string; close: string };
  onPrev: () => void;
}

export function SearchField({
  inputRef,
  query,
  onQueryChange,
  placeholder,
  countLabel,
  labels,
  onPrev,
  onNext,
  onClose,
}: SearchFieldProps) {
  // A key that isn't in the table finds no entry and the optional call is skipped, so ordinary
  // typing goes through untouched.
  const handleKeyDown = (event: KeyboardEvent) => {
    // These keys also choose a character while one is being composed.
    if (!event.nativeEvent.isComposing) SEARCH_FIELD_KEYS[event.key]?.({ onNext, onClose });
  };
  return (
    <div className="search-field">
      <span className="search-field-glyph" aria-hidden="true" />
      <input
        ref={inputRef}
        type="text"
        data-testid="search-input"
        className="search-field-input"
        placeholder={placeholder}
        aria-label={placeholder}
        value={query}
        onChange={(event) => onQueryChange(event.target.value)}
        onKeyDown={handleKeyDown}
      />
      <span data-testid="search-match-count" className="search-field-count" aria-live="polite">
        {countLabel}
      </span>
      <SearchStepButton testId="search-prev" dir="prev" label={labels.prev} onClick={onPrev} />
      <SearchStepButton testId="search-next" dir="next" label={labels.next} onClick={onNext} />
      <button
        type="button"
        data-testid="search-close"
        className="search-step search-field-close corvane-ia corvane-hit"
        aria-label={labels.close}
        onClick={onClose}
      />
    </div>
  );
}

export interface SearchStepButtonProps {
  testId?: string;
  onClick: () => void;
  dir: "prev" | "next";
  label: string;
}

export function SearchStepButton({ testId, onClick, dir, label }: SearchStepButtonProps) {
  return (
    <button
      type="button"
      data-testid={testId}
      className="search-step corvane-ia corvane-hit"
      data-dir={dir}
      aria-label={label}
      onClick={onClick}
    />
  );
}

export function SearchCountLabel({ label }: { label: string }) {
  return <div className="search-count-label u-label-sm">{label}</div>;
}

export function SearchOverlayList({ children }: { children?: ReactNode }) {
  return <div className="search-overlay-list">{children}</div>;
}

export interface SearchResultItemProps {
  snippet: string;
  /** The book's language. */
  language?: string;
  /**
   * Says which parts of `snippet` are hits; `splitMatches` cuts the snippet into runs by it.
   */
  matchOffsets?: readonly MatchOffset[];
  sourceLabel: string;
  /** How often the query occurs in the passage. */
  hitCount?: number;
  /**
   * Shown in two ways: `data-active` is written as "true" or "false" in any case, while
   * `aria-current` is there only for the active result.
   */
  active?: boolean;
  onSelect: () => void;
}

/**
 * The number of hits appears only from two on: 3 adds "×3" after the source, while 1, which is
 * also the default, adds nothing.
 */
export function SearchResultItem({
  snippet,
  language,
  matchOffsets,
  sourceLabel,
  hitCount = 1,
  active,
  onSelect,
}: SearchResultItemProps) {
  return (
    <button
      type="button"
      data-testid="search-result-item"
      className="search-result corvane-ia"
      data-active={active === true}
      aria-current={active || undefined}
      onClick={onSelect}
    >
      <span data-testid="search-result-snippet" className="search-result-snippet" lang={language}>
        {splitMatches(snippet, matchOffsets).map(({ text, hit }, place) => {
          // A hit becomes a `mark` and the text between hits a `span`, so the runs put together
          // read as the snippet.
          const Run = hit ? "mark" : "span";
          // biome-ignore lint/suspicious/noArrayIndexKey: a run is nothing but its place in the snippet
          return <Run key={place}>{text}</Run>;
        })}
      </span>
      <span className="search-result-tag">
        {sourceLabel}
        {hitCount > 1 && <span data-testid="search-result-hit-count">×{hitCount}</span>}
      </span>
    </button>
  );
}

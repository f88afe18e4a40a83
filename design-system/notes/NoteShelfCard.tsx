/*
 * Draws the cards of a shelf of notes, with a loading and an empty state. A card builds only its
 * class and its content and hands both to the caller's `render`, which decides what element the
 * card is. The loading state puts its placeholders in the same frame as the cards, so both share
 * one layout.
 */
import type { ReactNode } from "react";
import { Skeleton } from "../foundations/Skeleton.tsx";

/**
 * The names serve only as React keys; the length of the list sets how many skeletons are shown.
 */
const PLACEHOLDERS = ["one", "two", "three", "four", "five", "six"];

export interface NoteShelfCardProps {
  highlight: string;
  body?: string;
  bookTitle: string;
  /** The book's language. */
  language?: string;
  languageLabel: string;
  pageLabel: string;
  /** Makes the card, as a link for example, of its class and its content. */
  render: (className: string, content: ReactNode) => ReactNode;
}

export function NoteShelfCard({
  highlight,
  body,
  bookTitle,
  language,
  languageLabel,
  pageLabel,
  render,
}: NoteShelfCardProps) {
  // The language marks the quote and the book's title, not the body or the labels. A missing or
  // empty body leaves no element behind.
  const content = (
    <>
      <span className="note-shelf-card-quote" lang={language}>
        {highlight}
      </span>
      {body && <span className="note-shelf-card-body">{body}</span>}
      <div className="note-shelf-card-meta">
        <span className="note-shelf-card-book" title={bookTitle} lang={language}>
          {bookTitle}
        </span>
        <span className="note-shelf-card-lang">{languageLabel}</span>
        <span className="note-shelf-card-page">{pageLabel}</span>
      </div>
    </>
  );
  // The test id sits on a wrapper because the element inside belongs to the caller.
  return (
    <div data-testid="note-shelf-card" className="u-contents">
      {render("group note-shelf-card", content)}
    </div>
  );
}

export function NoteShelfCardFrame({ children }: { children?: ReactNode }) {
  return <div className="note-shelf-cards">{children}</div>;
}

export function NoteShelfLoading() {
  return (
    <div data-testid="note-shelf-loading" className="u-contents">
      <NoteShelfCardFrame>
        {PLACEHOLDERS.map((place) => (
          <Skeleton key={place} size="card" />
        ))}
      </NoteShelfCardFrame>
    </div>
  );
}

export function NoteShelfEmpty({ icon, label }: { icon: ReactNode; label: string }) {
  return (
    <div className="note-shelf-empty">
      <span>{icon}</span>
      <p>{label}</p>
    </div>
  );
}

import { type MouseEvent, useContext } from "react";
import type { Note } from "#core/data/backend/records.ts";
import { noteSegments } from "#core/reader/noteSegments.ts";
import { interactionAllows } from "#core/reader/useInteractionModeStore.ts";
import { dropCapLength } from "#core/text/paragraphs/dropCapLength.ts";
import { PageTextContext } from "./PageTextContext.ts";
import { TappableText, type TappableTextProps } from "./TappableText.tsx";

interface ClickablePageTextProps {
  display: string;
  drawn: string;
  /** Where it begins in the page's display text. */
  pageDisplayStart: number;
  dropCap?: boolean;
}

/** A paragraph's text with its noted passages and marked words. */
export function ClickablePageText({ display, drawn, pageDisplayStart, dropCap }: ClickablePageTextProps) {
  const { page, noteHighlights } = useContext(PageTextContext);
  const initialLength = dropCap ? dropCapLength(display) : 0;
  let start = 0;
  return (
    <span data-testid="clickable-text">
      {noteSegments(display, pageDisplayStart, page, noteHighlights).map(({ text, note }) => {
        const key = start;
        start += text.length;
        const shared = {
          text,
          drawn: drawn.slice(key, start),
          sentenceSource: display,
          initialLength: key === 0 ? initialLength : 0,
        };
        return note ? <NotedPassage key={key} note={note} {...shared} /> : <TappableText key={key} {...shared} />;
      })}
    </span>
  );
}

interface NotedPassageProps extends TappableTextProps {
  note: Note;
}

function NotedPassage({ note, ...text }: NotedPassageProps) {
  const { onNoteClick, paper } = useContext(PageTextContext);
  const openNote = (event: MouseEvent<HTMLElement>) => {
    if (interactionAllows("tapText")) onNoteClick?.(note, event);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the notes panel opens the same note from the keyboard
    <span
      className="clickable-word"
      data-testid="note-open-btn"
      data-kind="noted"
      data-paper={paper}
      data-note-text={note.id}
      data-note-color={note.color}
      onClick={openNote}
    >
      <TappableText {...text} markedOnly />
    </span>
  );
}

import type { ReactNode } from "react";
import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";
import { NoteShelfCard } from "#design/notes/NoteShelfCard.tsx";

/** Makes the link that a card is. */
export type RenderNoteLink = (link: { href: string; className: string; children: ReactNode }) => ReactNode;

interface NoteCardProps {
  note: NoteWithBook;
  renderLink: RenderNoteLink;
}

/** A note outside its book, which it leads to. */
export function NoteCard({ note, renderLink }: NoteCardProps) {
  const t = useT();
  const compact = useCompactAttr();
  return (
    <NoteShelfCard
      highlight={note.highlightedText}
      body={[note.note, note.title].find((text) => text.trim())}
      bookTitle={note.bookTitle}
      language={note.bookLanguage || undefined}
      languageLabel={note.bookLanguage && bookLanguageLabel(note.bookLanguage, t)}
      pageLabel={`p.${note.page}`}
      render={(className, children) => {
        const data = {
          "data-testid": "note-card",
          "data-note-id": note.id,
          "data-note-language": note.bookLanguage,
          "data-note-color": note.color,
          "data-tone": note.color,
          "data-clickable": "",
          "data-compact": compact,
        };
        return renderLink({ ...data, href: notePath(note), className, children });
      }}
    />
  );
}

/** The page is that of the day on which the note was written; its place in the text stays. */
function notePath({ bookId, page, startOffset }: NoteWithBook): string {
  return `/read/${bookId}?page=${page}${startOffset === null ? "" : `&at=${startOffset}`}`;
}

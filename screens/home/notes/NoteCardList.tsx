import { Link } from "react-router";
import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { useT } from "#core/base/locale/translate.ts";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { useCompactAttr } from "#design/foundations/sizeClass.ts";
import { NoteShelfCard, NoteShelfCardFrame, NoteShelfEmpty, NoteShelfLoading } from "#design/notes/NoteShelfCard.tsx";

export function NoteCardList({ loading, notes }: { loading: boolean; notes: readonly NoteWithBook[] }) {
  const t = useT();
  return (
    <div data-testid="notes-shelf-body">
      {loading && notes.length === 0 ? (
        <NoteShelfLoading />
      ) : notes.length === 0 ? (
        <NoteShelfEmpty icon={<Icon name="sticky-note" size={24} />} label={t("home.tabs.notesEmpty")} />
      ) : (
        <NoteShelfCardFrame>
          {notes.map((note) => (
            <NoteCard key={note.id} note={note} />
          ))}
        </NoteShelfCardFrame>
      )}
    </div>
  );
}

function NoteCard({ note }: { note: NoteWithBook }) {
  const t = useT();
  const compact = useCompactAttr();
  return (
    <NoteShelfCard
      highlight={note.highlightedText}
      body={[note.note, note.title].find((text) => text.trim())}
      bookTitle={note.bookTitle}
      languageLabel={bookLanguageLabel(note.bookLanguage, t)}
      pageLabel={`p.${note.page}`}
      render={(className, content) => (
        <Link
          to={notePath(note)}
          className={className}
          data-testid="note-card"
          data-note-id={note.id}
          data-note-language={note.bookLanguage}
          data-note-color={note.color}
          data-tone={note.color}
          data-clickable=""
          data-compact={compact}
        >
          {content}
        </Link>
      )}
    />
  );
}

/** The page is that of the day on which the note was written; its place in the text stays. */
function notePath({ bookId, page, startOffset }: NoteWithBook): string {
  return `/read/${bookId}?page=${page}${startOffset === null ? "" : `&at=${startOffset}`}`;
}

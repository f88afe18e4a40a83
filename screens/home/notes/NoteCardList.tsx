import { Link } from "react-router";
import { useT } from "#core/base/locale/translate.ts";
import type { NoteWithBook } from "#core/data/backend/records/notes.ts";
import { Icon } from "#design/foundations/Icon.tsx";
import { NoteShelfCardFrame, NoteShelfEmpty, NoteShelfLoading } from "#design/notes/NoteShelfCard.tsx";
import { NoteCard, type RenderNoteLink } from "../../common/NoteCard.tsx";

const renderLink: RenderNoteLink = ({ href, ...link }) => <Link to={href} {...link} />;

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
            <NoteCard key={note.id} note={note} renderLink={renderLink} />
          ))}
        </NoteShelfCardFrame>
      )}
    </div>
  );
}

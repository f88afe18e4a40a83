import { useMemo } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { noteColorVar } from "#core/reader/notes/noteColors.ts";
import { resolveNotePage } from "#core/reader/notes/notePages.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { cssVars, flagAttr } from "#design/foundations/markup.ts";
import { noteTime } from "./noteTime.ts";
import { NoteShareButton } from "./share/NoteShareButton.tsx";

interface NotesListItemProps {
  note: Note;
  /** Whether the note is the last one of its day. */
  isLast: boolean;
  /** Whether the next press on the note's delete button deletes it. */
  armed: boolean;
  onOpen: (page: number) => void;
  onEdit: () => void;
  onDelete: () => void;
}

export function NotesListItem({ note, isLast, armed, onOpen, onEdit, onDelete }: NotesListItemProps) {
  const t = useT();
  const pageIndex = useReaderStore((state) => state.pageIndex);
  const page = useMemo(() => resolveNotePage(note, pageIndex), [note, pageIndex]);
  const deleteLabel = t(armed ? "notes.confirmDelete" : "notes.delete");
  const text = note.note || note.highlightedText;
  const open = () => {
    if (page === null) return;
    const { id: noteId, startOffset: noteStartOffset } = note;
    clientLogger.info("[NotesListItem] click → onGoToPage", { notePage: page, noteStartOffset, noteId });
    onOpen(page);
  };
  return (
    <li
      data-testid="notes-list-item"
      className="notes-list-item"
      data-note-color={note.color}
      data-last={isLast}
      style={cssVars({ "--note-color": noteColorVar(note.color) })}
    >
      <button
        type="button"
        data-testid="notes-list-item-open"
        className="notes-list-item-open corvane-ia"
        onClick={open}
      >
        {note.title && <span className="notes-list-item-title">{note.title}</span>}
        <span className="notes-list-item-preview">{text}</span>
      </button>
      <div className="notes-list-item-meta">
        {page !== null && (
          <>
            <span data-testid="notes-list-item-location">{t("notes.page", { page })}</span>
            <span aria-hidden="true">·</span>
          </>
        )}
        <time dateTime={note.createdAt}>{noteTime(note.createdAt)}</time>
        <span className="notes-list-item-tools">
          <NoteShareButton note={note} />
          <Button
            variant="row-action"
            iconUrl={iconUrlFor("pencil")}
            data-testid="note-edit-btn"
            title={t("notes.clickToEdit")}
            aria-label={actionLabel(t("notes.clickToEdit"), text)}
            onClick={onEdit}
          />
          <Button
            variant="row-action"
            iconUrl={iconUrlFor("trash-2")}
            data-testid="note-delete-btn"
            data-confirming={flagAttr(armed)}
            title={deleteLabel}
            aria-label={actionLabel(deleteLabel, text)}
            onClick={onDelete}
          />
        </span>
      </div>
    </li>
  );
}

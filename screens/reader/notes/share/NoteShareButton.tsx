import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import type { Note } from "#core/data/backend/records/notes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { ShareCardModal } from "./ShareCardModal.tsx";

export function NoteShareButton({ note }: { note: Note }) {
  const t = useT();
  const book = useReaderStore((state) => state.book);
  const [isOpen, setOpen] = useState(false);
  return (
    <span data-testid="note-share-button" className="u-contents">
      <Button
        variant="row-action"
        iconUrl={iconUrlFor("share-2")}
        data-testid="note-share-btn"
        title={t("notes.shareCard.share")}
        aria-label={actionLabel(t("notes.shareCard.share"), note.note || note.highlightedText)}
        onClick={() => setOpen(true)}
      />
      {isOpen && <ShareCardModal note={note} book={book} onClose={() => setOpen(false)} />}
    </span>
  );
}

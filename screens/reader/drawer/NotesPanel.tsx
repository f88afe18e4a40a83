import { useT } from "#core/base/locale/translate.ts";
import { deleteNote, editNote } from "#core/reader/notes/bookNotes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { closePanel } from "../panels/besidePage.ts";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { ReaderDrawer } from "./ReaderDrawer.tsx";

/** The notes of the open book. */
export function NotesPanel() {
  const t = useT();
  const notes = useReaderStore((state) => state.readingNotes);
  const loading = useReaderStore((state) => state.notesLoading) && notes.length === 0;
  const open = (page: number) => {
    void useReaderStore.getState().goToPage(page);
    closePanel();
  };
  return (
    <SidePanelFrame
      title={t("notes.title")}
      count={loading ? undefined : t("notes.count", { count: notes.length })}
      tourTarget="notes"
    >
      <ReaderDrawer
        chrome={false}
        content={{ kind: "notes", loading, notes, onSaveNote: editNote, onDeleteNote: deleteNote, onGoToPage: open }}
      />
    </SidePanelFrame>
  );
}

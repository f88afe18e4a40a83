import { useT } from "#core/base/locale/translate.ts";
import { deleteNote, editNote } from "#core/reader/notes/bookNotes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { ShelfSkeletonList } from "#design/shelf/BookshelfLoading.tsx";
import { ReaderDrawer } from "../panels/ReaderDrawer.tsx";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { NotesList } from "./NotesList.tsx";

/** The notes of the open book. */
export function NotesPanel() {
  const t = useT();
  const notes = useReaderStore((state) => state.readingNotes);
  const isUnknown = useReaderStore((state) => state.notesLoading) && notes.length === 0;
  const open = (page: number) => {
    const { goToPage, setActivePanel } = useReaderStore.getState();
    void goToPage(page);
    setActivePanel("none");
  };
  return (
    <SidePanelFrame
      title={t("notes.title")}
      count={isUnknown ? undefined : t("notes.count", { count: notes.length })}
      tourTarget="notes"
    >
      <ReaderDrawer kind="notes">
        {isUnknown ? (
          <ShelfSkeletonList count={4} />
        ) : (
          <NotesList notes={notes} onSaveNote={editNote} onDeleteNote={deleteNote} onGoToPage={open} />
        )}
      </ReaderDrawer>
    </SidePanelFrame>
  );
}

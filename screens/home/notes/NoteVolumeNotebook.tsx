import { useMemo, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { useSwipe } from "#design/interaction/useSwipe.ts";
import { NoteBook } from "#design/notes/NoteBook.tsx";
import { noteNumber } from "#design/notes/NoteLeaf.tsx";
import { type NotesAxis, type NoteVolumeGroup, notesOf, volumeName } from "./noteVolumes.ts";

const NOTES_PER_LEAF = 2;

interface NoteVolumeNotebookProps {
  axis: NotesAxis;
  volume: NoteVolumeGroup;
  onBack: () => void;
}

export function NoteVolumeNotebook({ axis, volume, onBack }: NoteVolumeNotebookProps) {
  const t = useT();
  const locale = useLocaleStore((state) => state.locale);
  const compact = useCompact();
  const [leaf, setLeaf] = useState(1);
  const [view, setView] = useState<"index" | "leaf">("index");
  const notes = useMemo(() => notesOf(volume), [volume]);
  const leaves = Math.max(1, Math.ceil(notes.length / NOTES_PER_LEAF));
  const first = (leaf - 1) * NOTES_PER_LEAF;
  const total = notes.length;
  const leafOf = (index: number) => Math.floor(index / NOTES_PER_LEAF) + 1;
  const turn = (by: 1 | -1) => setLeaf(Math.max(1, Math.min(leaves, leaf + by)));
  const [book, setBook] = useState<HTMLElement | null>(null);
  useSwipe(compact ? book : null, {
    onSwipeLeft: () => (view === "index" ? setView("leaf") : turn(1)),
    onSwipeRight: () => (leaf === 1 ? setView("index") : turn(-1)),
  });

  const goTo = (next: number) => {
    setLeaf(next);
    setView("leaf");
  };
  return (
    <div ref={setBook}>
      <NoteBook
        title={volumeName(volume.key, axis, t)}
        meta={
          view === "leaf"
            ? t("notes.bookRange", { from: first + 1, to: Math.min(total, first + NOTES_PER_LEAF), total })
            : t("notes.bookMeta", { books: volume.books.length, notes: total })
        }
        backLabel={t("notes.wallBack")}
        indexLabel={t("notes.bookIndex")}
        folio={t("notes.bookFolio", { page: leaf, total: leaves })}
        flipHint={t("notes.bookFlipHint")}
        prevLabel={t("common.prev")}
        nextLabel={t("common.next")}
        view={view}
        spread={!compact}
        size={compact ? "fill" : undefined}
        nav={compact ? "swipe" : "buttons"}
        ruling="横线"
        pagerOn={leaves > 1}
        canPrev={leaf > 1}
        canNext={leaf < leaves}
        index={notes.map(({ highlightedText, bookLanguage }, index) => ({
          num: noteNumber(index),
          title: highlightedText,
          language: bookLanguage || undefined,
          page: t("notes.page", { page: leafOf(index) }),
          current: leafOf(index) === leaf,
          onGo: () => goTo(leafOf(index)),
        }))}
        notes={notes.slice(first, first + NOTES_PER_LEAF).map((note, index) => ({
          num: noteNumber(first + index),
          quote: note.highlightedText,
          language: note.bookLanguage || undefined,
          body: note.note.trim() ? note.note : note.title,
          cite: `${note.bookTitle} · ${t("notes.page", { page: note.page })}`,
          date: new Date(note.createdAt).toLocaleDateString(locale),
        }))}
        onBack={onBack}
        onToIndex={() => setView("index")}
        onToLeaf={() => setView("leaf")}
        onPrev={() => turn(-1)}
        onNext={() => turn(1)}
      />
    </div>
  );
}

import { useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { loadNoteVolumeBooks, type NoteVolumeBook } from "#core/home/allNotes.ts";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { noteNumber } from "#design/notes/NoteLeaf.tsx";
import { NoteVolume } from "#design/notes/NoteVolume.tsx";
import { LoadFailed } from "../../common/LoadFailed.tsx";
import { useLoaded } from "../../common/useLoaded.ts";
import { NoteVolumeNotebook } from "./NoteVolumeNotebook.tsx";
import { groupNotebooks, type NotesAxis, notebookStats, notebookTitle, volumeName } from "./noteVolumes.ts";

const COMPACT_SCALE = 0.56;
const PLACEHOLDERS = ["one", "two", "three", "four"];

/** The notebooks, or the one that was opened. */
export function NoteWallView({ axis }: { axis: NotesAxis }) {
  const [openKey, setOpenKey] = useState<string | null>(null);
  const { answer: books, hasFailed, retry } = useLoaded("[notesTab] loadNoteVolumeBooks", loadNoteVolumeBooks, null);
  if (openKey !== null) {
    return <NoteVolumeNotebook axis={axis} volumeKey={openKey} onBack={() => setOpenKey(null)} />;
  }
  if (hasFailed) return <LoadFailed onRetry={retry} />;
  if (!books) return <NoteWallSkeleton />;
  return <NoteWall books={books} axis={axis} onOpen={setOpenKey} />;
}

interface NoteWallProps {
  books: readonly NoteVolumeBook[];
  axis: NotesAxis;
  onOpen: (key: string) => void;
}

function NoteWall({ books, axis, onOpen }: NoteWallProps) {
  const t = useT();
  const compact = useCompact();
  const [hot, setHot] = useState<string | null>(null);
  return (
    <div data-testid="note-wall" className="note-wall">
      {groupNotebooks(books, axis).map((volume, index) => {
        const { key, noteCount } = volume;
        const facts = compact
          ? { scale: COMPACT_SCALE, spec: `${noteCount} · ${volume.books.length}` }
          : {
              books: volume.books.map(({ bookTitle }) => bookTitle),
              rows: notebookStats(volume, axis, t),
              side: notebookTitle(volume, axis, index),
            };
        return (
          <NoteVolume
            key={key}
            testId="note-volume"
            name={volumeName(key, axis, t)}
            num={noteNumber(index)}
            subtitle={t("home.tabs.notes")}
            {...facts}
            hot={hot === key}
            onOpen={() => onOpen(key)}
            onEnter={() => setHot(key)}
            onLeave={() => setHot(null)}
          />
        );
      })}
    </div>
  );
}

function NoteWallSkeleton() {
  return (
    <div className="note-wall">
      {PLACEHOLDERS.map((place) => (
        <Skeleton key={place} className="note-wall-slot" />
      ))}
    </div>
  );
}

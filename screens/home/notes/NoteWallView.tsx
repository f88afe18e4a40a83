import { useMemo, useState } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { loadNoteVolumeBooks, type NoteVolumeBook } from "#core/home/allNotes.ts";
import { Skeleton } from "#design/foundations/Skeleton.tsx";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { noteNumber } from "#design/notes/NoteLeaf.tsx";
import { NoteVolume } from "#design/notes/NoteVolume.tsx";
import { LoadFailed } from "../../common/LoadFailed.tsx";
import { useLoaded } from "../../common/useLoaded.ts";
import { NoteVolumeNotebook } from "./NoteVolumeNotebook.tsx";
import {
  countNotes,
  groupNotebooks,
  type NotesAxis,
  type NoteVolumeGroup,
  notebookStats,
  notebookTitle,
  volumeName,
} from "./noteVolumes.ts";

const COMPACT_SCALE = 0.56;
const PLACEHOLDERS = ["one", "two", "three", "four"];

/** The notebooks, or the one that was opened. */
export function NoteWallView({ axis }: { axis: NotesAxis }) {
  const [opened, setOpened] = useState<NoteVolumeGroup | null>(null);
  const { answer: books, hasFailed, retry } = useLoaded("[notesTab] loadNoteVolumeBooks", loadNoteVolumeBooks, null);
  if (opened) return <NoteVolumeNotebook axis={axis} volume={opened} onBack={() => setOpened(null)} />;
  if (hasFailed) return <LoadFailed onRetry={retry} />;
  if (!books) return <NoteWallSkeleton />;
  return <NoteWall books={books} axis={axis} onOpen={setOpened} />;
}

interface NoteWallProps {
  books: readonly NoteVolumeBook[];
  axis: NotesAxis;
  onOpen: (volume: NoteVolumeGroup) => void;
}

function NoteWall({ books, axis, onOpen }: NoteWallProps) {
  const t = useT();
  const compact = useCompact();
  const [hot, setHot] = useState<string | null>(null);
  const volumes = useMemo(() => groupNotebooks(books, axis), [books, axis]);
  return (
    <div data-testid="note-wall" className="note-wall">
      {volumes.map((volume, index) => {
        const { key } = volume;
        const facts = compact
          ? { scale: COMPACT_SCALE, spec: `${countNotes(volume.books)} · ${volume.books.length}` }
          : {
              books: volume.books.map(({ bookTitle: title, language }) => ({ title, language })),
              rows: notebookStats(volume, axis, t),
              side: notebookTitle(volume, axis, index),
            };
        return (
          <NoteVolume
            key={key}
            testId="note-volume"
            name={volumeName(key, axis, t)}
            language={axis === "lang" ? key : undefined}
            num={noteNumber(index)}
            subtitle={t("home.tabs.notes")}
            {...facts}
            hot={hot === key}
            onOpen={() => onOpen(volume)}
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

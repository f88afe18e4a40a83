import { useEffect } from "react";
import { keepNoteDraft, type NotePlace } from "#core/reader/notes/bookNotes.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useLatest } from "#design/interaction/useLatest.ts";
import type { NoteDraft } from "./useNoteDraft.ts";

const PAUSE_MS = 3000;

/** Keeps what stands in an editor every few seconds, since a power cut leaves no time for it. */
export function useKeptDraft(place: NotePlace, { values, isUnsaved }: Pick<NoteDraft, "values" | "isUnsaved">): void {
  // While a note is saved, it is kept at once: under the id with which it is sent.
  const isSaving = useReaderStore((state) => state.noteSaving);
  const keep = useLatest(() => keepNoteDraft(place, values));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another note has a draft of its own
  useEffect(() => {
    if (!isUnsaved) return;
    let forget = isSaving ? keep.current() : () => {};
    const timer = setInterval(() => {
      forget = keep.current();
    }, PAUSE_MS);
    return () => {
      clearInterval(timer);
      forget();
    };
  }, [isUnsaved, isSaving, place.existingNote, place.rawRange, keep]);
}

import { useState } from "react";
import { deleteAudiobook } from "#core/speech/generation/deleteAudiobook.ts";
import { useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import { type AudiobookSummary, listAudiobooks } from "#core/speech/rows/audiobookRows.ts";
import { removeVoiceCascade } from "#core/speech/voices/removeVoice.ts";
import { useLoaded } from "../common/useLoaded.ts";

const NONE: readonly AudiobookSummary[] = [];

/** The audiobooks of all books, and the removal of a voice, which takes some with it. */
export function useAudiobookManager(onVoicesChanged: () => void) {
  const [pendingRemove, setPendingRemove] = useState<string | null>(null);
  /** Changes whenever a job has recorded a chapter, stopped or ended. */
  const jobs = useAudiobookJobStore(({ jobs }) =>
    Object.values(jobs)
      .map(({ bookId, phase, baked }) => [bookId, phase, baked].join())
      .join(),
  );
  const { answer: audiobooks = NONE, retry: refreshAudiobooks } = useLoaded(
    "[voices] audiobooks",
    listAudiobooks,
    jobs,
  );

  return {
    audiobooks,
    /** The voice whose removal was asked for and waits to be confirmed. */
    pendingRemove,
    removeHasAudio: audiobooks.some(({ voiceId }) => voiceId === pendingRemove),
    requestRemove: setPendingRemove,
    async confirmRemove() {
      if (pendingRemove === null) return;
      await removeVoiceCascade(pendingRemove);
      setPendingRemove(null);
      refreshAudiobooks();
      onVoicesChanged();
    },
    async deleteAudiobook(entry: AudiobookSummary) {
      await deleteAudiobook(entry);
      refreshAudiobooks();
    },
  };
}

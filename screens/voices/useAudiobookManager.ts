import { useCallback, useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { deleteAudiobook } from "#core/speech/generation/deleteAudiobook.ts";
import { useAudiobookJobStore } from "#core/speech/generation/useAudiobookJobStore.ts";
import { type AudiobookSummary, listAudiobooks } from "#core/speech/rows/audiobookRows.ts";
import { removeVoiceCascade } from "#core/speech/voices/removeVoice.ts";

/** The audiobooks of all books, and the removal of a voice, which takes some with it. */
export function useAudiobookManager(onVoicesChanged: () => void) {
  const [audiobooks, setAudiobooks] = useState<AudiobookSummary[]>([]);
  const [pendingRemove, setPendingRemove] = useState<string | null>(null);
  const [request, setRequest] = useState(0);
  const refreshAudiobooks = useCallback(() => setRequest((count) => count + 1), []);
  /** Changes whenever a job has recorded a chapter, stopped or ended. */
  const jobs = useAudiobookJobStore(({ jobs }) =>
    Object.values(jobs)
      .map(({ bookId, phase, baked }) => [bookId, phase, baked].join())
      .join(),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request and each step of a job reads anew
  useEffect(() => {
    let isCurrent = true;
    listAudiobooks().then(
      (list) => isCurrent && setAudiobooks(list),
      (error: unknown) => clientLogger.report.error("[voices] no audiobooks", error),
    );
    return () => {
      isCurrent = false;
    };
  }, [request, jobs]);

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

import { endAudiobookJob, useAudiobookJobStore } from "../generation/useAudiobookJobStore.ts";
import { deleteAudiobookFiles } from "../playback/deleteAudiobookFiles.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";
import { listAudiobooks } from "../rows/audiobookRows.ts";
import { deleteInstalledVoice } from "../rows/voiceRows.ts";

/** Removes a voice with the audiobooks that it speaks. Those that are being made end first, or they would come back. */
export async function removeVoiceCascade(voiceId: string): Promise<void> {
  const jobs = Object.values(useAudiobookJobStore.getState().jobs).filter((job) => job.voiceId === voiceId);
  await Promise.all(jobs.map(({ bookId }) => endAudiobookJob(bookId)));
  for (const audiobook of await listAudiobooks()) {
    if (audiobook.voiceId === voiceId) await deleteAudiobookFiles(audiobook);
  }
  await requireTtsBridge().removeVoice(voiceId);
  await deleteInstalledVoice(voiceId);
}

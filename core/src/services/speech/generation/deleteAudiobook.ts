import { deleteAudiobookFiles } from "../playback/deleteAudiobookFiles.ts";
import { type AudiobookKey, listBookAudiobooks } from "../rows/audiobookRows.ts";
import { endAudiobookJob, useAudiobookJobStore } from "./useAudiobookJobStore.ts";

/** Deletes an audiobook, one that is being made too. Gives the bytes that its files held. */
export async function deleteAudiobook(key: AudiobookKey): Promise<number> {
  if (useAudiobookJobStore.getState().jobs[key.bookId]?.voiceId === key.voiceId) await endAudiobookJob(key.bookId);
  return deleteAudiobookFiles(key);
}

/** Deletes all audiobooks of a book that is removed. */
export async function deleteBookAudiobooks(bookId: string): Promise<void> {
  await endAudiobookJob(bookId);
  for (const { voice_id, content_hash } of await listBookAudiobooks(bookId)) {
    await deleteAudiobookFiles({ bookId, voiceId: voice_id, contentHash: content_hash });
  }
}

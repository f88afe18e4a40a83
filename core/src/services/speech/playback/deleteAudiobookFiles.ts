import { requireTtsBridge } from "../requireTtsBridge.ts";
import { type AudiobookKey, deleteAudiobookRows } from "../rows/audiobookRows.ts";
import { useAudiobookPlaybackStore } from "./useAudiobookPlaybackStore.ts";

/** The files go first: rows that are left can be deleted again, files without rows would stay for ever. */
export async function deleteAudiobookFiles(key: AudiobookKey): Promise<number> {
  const { track, unload } = useAudiobookPlaybackStore.getState();
  const names = ["bookId", "voiceId", "contentHash"] as const;
  if (names.every((name) => track?.[name] === key[name])) unload();
  const bytes = await requireTtsBridge().deleteAudiobook(key.bookId, key.voiceId, key.contentHash);
  await deleteAudiobookRows(key);
  return bytes;
}

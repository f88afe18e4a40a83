import type { AudiobookKey } from "#bridge/CorvaneBridge.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { messageOf } from "#core/base/logging/messageOf.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";
import { requireTtsBridge } from "../requireTtsBridge.ts";
import { listInstalledVoices } from "./voiceRows.ts";

/** A program that is closed while it installs a voice or makes an audiobook leaves files that have no row. */
export async function removeLeftovers(): Promise<void> {
  try {
    const host = await getSqliteHost();
    const voices = await listInstalledVoices();
    const audiobooks = await host.queryAll<AudiobookKey>(
      "SELECT book_id AS bookId, voice_id AS voiceId, content_hash AS contentHash FROM tts_audiobooks",
    );
    await requireTtsBridge().removeLeftovers(
      voices.map((voice) => voice.voice_id),
      audiobooks,
    );
  } catch (error) {
    clientLogger.warn("[tts] leftovers stay", { err: messageOf(error) });
  }
}

import type { InstalledVoice } from "#bridge/CorvaneBridge.ts";
import { getSqliteHost } from "#core/data/sqlite/SqliteHost.ts";

export interface VoiceRow {
  voice_id: string;
  name: string;
  /** The language with its country, such as de_DE. */
  lang: string;
  lang_name: string;
  quality: string;
  size_bytes: number;
  is_default: 0 | 1;
  installed_at: string;
}

/** The qualities of voices, from the poorest to the best. */
export const VOICE_QUALITY_ORDER = ["x_low", "low", "medium", "high"];

export async function listInstalledVoices(): Promise<VoiceRow[]> {
  const host = await getSqliteHost();
  return host.queryAll<VoiceRow>("SELECT * FROM tts_voices ORDER BY lang, voice_id");
}

/** A voice that is installed again stays the default. */
export async function upsertInstalledVoice(voice: InstalledVoice): Promise<void> {
  const { id, name, lang, langName, quality, bytes } = voice;
  const host = await getSqliteHost();
  await host.run(
    `INSERT INTO tts_voices (voice_id, name, lang, lang_name, quality, size_bytes, installed_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET
       name = excluded.name, lang = excluded.lang, lang_name = excluded.lang_name, quality = excluded.quality,
       size_bytes = excluded.size_bytes, installed_at = excluded.installed_at`,
    [id, name, lang, langName, quality, bytes, new Date().toISOString()],
  );
}

/** `lang` is the whole code: each country's voices have a default of their own. */
export async function setDefaultVoice(voiceId: string, lang: string): Promise<void> {
  const host = await getSqliteHost();
  await host.run("UPDATE tts_voices SET is_default = 0 WHERE lang = ?", [lang]);
  await host.run("UPDATE tts_voices SET is_default = 1 WHERE voice_id = ?", [voiceId]);
}

export async function deleteInstalledVoice(voiceId: string): Promise<void> {
  const host = await getSqliteHost();
  await host.run("DELETE FROM tts_voices WHERE voice_id = ?", [voiceId]);
}

/** A public model hub that holds both the voice collection and its conversions for our engine. */
const VOICE_MIRROR_BASE = "https://huggingface.co";
const CONVERTED_VOICES_ACCOUNT = "csukuangfj";

export function catalogUrl(): string {
  return process.env.CORVANE_TTS_CATALOG_URL || `${VOICE_MIRROR_BASE}/rhasspy/piper-voices/resolve/main/voices.json`;
}

/**
 * Where a voice's files are. The collection's own models lack what the engine reads in them, and it aborts on them: each
 * voice has a converted one elsewhere.
 */
export function voiceRepo(key: string): string {
  const filesBase = process.env.CORVANE_TTS_VOICES_BASE || VOICE_MIRROR_BASE;
  return `${filesBase}/${CONVERTED_VOICES_ACCOUNT}/vits-piper-${encodeURIComponent(key)}/resolve/main`;
}

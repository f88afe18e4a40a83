/** The listing of all voices that can be installed. */
export function catalogUrl(): string {
  return process.env.CORVANE_TTS_CATALOG_URL || `${mirrorBase()}/rhasspy/piper-voices/resolve/main/voices.json`;
}

/**
 * Where a voice's files are. The engine can't read the models of the collection itself and aborts, so converted ones
 * are used.
 */
export function voiceRepo(key: string): string {
  const filesBase = process.env.CORVANE_TTS_VOICES_BASE || mirrorBase();
  const account: string | undefined = import.meta.env.VITE_VOICE_ACCOUNT;
  return `${filesBase}${account ? `/${account}` : ""}/vits-piper-${encodeURIComponent(key)}/resolve/main`;
}

/** A model hub that holds both the voice collection and its conversions for our engine. */
function mirrorBase(): string {
  const host: string | undefined = import.meta.env.VITE_VOICE_MIRROR_HOST;
  if (!host) throw new Error("voices: this build has no voice mirror");
  return `https://${host}`;
}

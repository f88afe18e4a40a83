import { type AudiobookRow, listBakedChapters, listBookAudiobooks, pickAudiobookRow } from "../rows/audiobookRows.ts";
import { listInstalledVoices, VOICE_QUALITY_ORDER, type VoiceRow } from "../rows/voiceRows.ts";

export async function loadSpeakerData(
  bookId: string,
  language: string,
  chosenVoice?: string,
): Promise<{ voices: VoiceRow[]; readyRow?: AudiobookRow; chapterCount: number }> {
  const [installed, audiobooks] = await Promise.all([listInstalledVoices(), listBookAudiobooks(bookId)]);
  const rank = ({ quality }: VoiceRow) => VOICE_QUALITY_ORDER.indexOf(quality);
  const voices = installed.filter(({ lang }) => languageMatches(lang, language)).sort((a, b) => rank(b) - rank(a));
  const readyRow = pickAudiobookRow(audiobooks, chosenVoice);
  if (!readyRow) return { voices, chapterCount: 0 };
  const { voice_id: voiceId, content_hash: contentHash } = readyRow;
  return { voices, readyRow, chapterCount: (await listBakedChapters({ bookId, voiceId, contentHash })).length };
}

/** Whether a voice speaks the book's language, whatever country it is from. */
export function languageMatches(voiceLanguage: string, bookLanguage: string): boolean {
  const base = (code: string) => code.toLowerCase().split(/[-_]/, 1)[0];
  return base(voiceLanguage) === base(bookLanguage);
}

import { type AudiobookRow, listBakedChapters, listBookAudiobooks, pickAudiobookRow } from "../rows/audiobookRows.ts";
import { listInstalledVoices, VOICE_QUALITY_ORDER, type VoiceRow } from "../rows/voiceRows.ts";

export interface SpeakerData {
  /** The voices that speak the book's language: the default ones first, and of each kind the best. */
  voices: VoiceRow[];
  audiobooks: AudiobookRow[];
  /** The audiobook that is selected, complete or not. */
  readyRow?: AudiobookRow;
  /** How many chapters that one has. */
  chapterCount: number;
}

export async function loadSpeakerData(bookId: string, language: string, chosenVoice?: string): Promise<SpeakerData> {
  const [installed, audiobooks] = await Promise.all([listInstalledVoices(), listBookAudiobooks(bookId)]);
  const rank = ({ quality }: VoiceRow) => VOICE_QUALITY_ORDER.indexOf(quality);
  const voices = installed
    .filter(({ lang }) => languageMatches(lang, language))
    .sort((a, b) => b.is_default - a.is_default || rank(b) - rank(a));
  const readyRow = pickAudiobookRow(audiobooks, chosenVoice);
  if (!readyRow) return { voices, audiobooks, chapterCount: 0 };
  const { voice_id: voiceId, content_hash: contentHash } = readyRow;
  const chapters = await listBakedChapters({ bookId, voiceId, contentHash });
  return { voices, audiobooks, readyRow, chapterCount: chapters.length };
}

/** Whether a voice speaks the book's language, whatever country it is from. */
export function languageMatches(voiceLanguage: string, bookLanguage: string): boolean {
  const base = (code: string) => code.toLowerCase().split(/[-_]/, 1)[0];
  return base(voiceLanguage) === base(bookLanguage);
}

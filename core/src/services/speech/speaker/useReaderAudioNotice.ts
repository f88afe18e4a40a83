import { bookLanguageLabel } from "#core/base/language/bookLanguageLabel.ts";
import { tWithMessages } from "#core/base/locale/messages.ts";
import { type DesktopTranslate, useDesktopT, useT } from "#core/base/locale/translate.ts";
import { useLocaleStore } from "#core/base/locale/useLocaleStore.ts";
import { platform } from "#core/base/registry/platform.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { percentOf } from "../percentOf.ts";
import type { BookSpeaker } from "./useBookSpeaker.ts";

/** What the player says in place of the spoken sentence. */
export interface ReaderAudioNotice {
  /** Empty when there is nothing to say. */
  text: string;
  testId?: string;
  /** There is nothing to hear: the player shows no times. */
  silent?: boolean;
  busy?: boolean;
  /** Percent of the book that is made. */
  baked?: number;
  action?: { label: string; testId: string; onClick: () => void };
}

/** What the notice depends on of the player's state. */
interface HeardAudio {
  error: string | null;
  /** The chapter of the page has no audio, though others have. */
  ungenerated: boolean;
}

export function useReaderAudioNotice(audio: HeardAudio, speaker: BookSpeaker): ReaderAudioNotice {
  const t = useDesktopT();
  const mainT = useT();
  const language = useReaderStore(({ book }) => book?.language ?? "");
  const { loading, voices, phase, ready, partial } = speaker;
  if (audio.error !== null) return { text: audio.error, testId: "reader-audio-error" };
  const voicesAction = { label: t("tts.voices.title"), testId: "reader-notice-voices", onClick: goToVoices };
  if (!loading && voices.length === 0) {
    return { text: noVoiceText(t, language), testId: "reader-no-voice", silent: true, action: voicesAction };
  }
  if (!audio.ungenerated && (loading || ready || partial)) return { text: "" };
  if (phase === "generating" || phase === "paused") return generationNotice(speaker, t);
  if (phase === "error" && speaker.isVoiceDamaged) {
    return { text: t("tts.voices.previewFailed"), testId: "reader-voice-damaged", silent: true, action: voicesAction };
  }
  const onClick = () => speaker.generate(speaker.selectedVoice);
  if (phase === "error" && speaker.isDiskFull) {
    const action = { label: t("tts.speaker.retry"), testId: "reader-notice-retry", onClick };
    return { text: mainT("upload.errors.diskFull"), testId: "reader-disk-full", silent: true, action };
  }
  const action = { label: t("tts.speaker.generate"), testId: "reader-notice-generate", onClick };
  return {
    text: t("tts.player.ungenerated"),
    testId: "reader-chapter-ungenerated",
    silent: true,
    ...(phase === "idle" && { action }),
  };
}

function generationNotice(speaker: BookSpeaker, t: DesktopTranslate): ReaderAudioNotice {
  const { progress, phase } = speaker;
  const { chapter, done, total } = progress;
  const common = { silent: true, baked: bakedPercent(speaker) };
  if (phase === "paused") {
    const onClick = () => speaker.generate(speaker.selectedVoice);
    const action = { label: t("tts.speaker.resume"), testId: "reader-notice-resume", onClick };
    // The number of sentences isn't known at once.
    const text = total > 0 ? t("tts.player.genPaused", { done, total }) : t("tts.speaker.paused");
    return { ...common, text, testId: "reader-gen-paused", action };
  }
  const action = { label: t("tts.speaker.pause"), testId: "reader-notice-pause", onClick: speaker.pause };
  const text = chapter ? t("tts.player.generating", { chapter, done, total }) : t("tts.speaker.preparing");
  return { ...common, text, testId: "reader-generating", busy: true, action };
}

/** How much of a running job is done, in percent. */
export function bakedPercent({ progress: { done, total } }: Pick<BookSpeaker, "progress">): number {
  return percentOf(done, total);
}

export function noVoiceText(t: DesktopTranslate, language: string): string {
  return t("tts.player.noVoice", { lang: spokenLanguageLabel(language) });
}

/** The name of a language; empty for an empty code. */
export function spokenLanguageLabel(code: string): string {
  const { locale } = useLocaleStore.getState();
  return code && bookLanguageLabel(code, (key) => tWithMessages(locale, key));
}

export function goToVoices(): void {
  platform.navigate("/voices");
}

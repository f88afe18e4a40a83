import { useCallback, useEffect, useState } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { deleteAudiobook } from "../generation/deleteAudiobook.ts";
import { type PrebakePhase, useAudiobookJobStore } from "../generation/useAudiobookJobStore.ts";
import { pickAudiobookRow } from "../rows/audiobookRows.ts";
import { useBookVoiceStore } from "../useBookVoiceStore.ts";
import { useDamagedVoicesStore } from "../useDamagedVoicesStore.ts";
import { loadSpeakerData, type SpeakerData } from "./loadSpeakerData.ts";

export type BookSpeaker = ReturnType<typeof useBookSpeaker>;

/** What can be done about a book's audio, for its card and for the player. */
export function useBookSpeaker(bookId: string, language: string) {
  const chosenVoice = useBookVoiceStore(({ byBook }) => byBook[bookId]);
  const running = useAudiobookJobStore(({ jobs }) => jobs[bookId]);
  const step = `${running?.phase} ${running?.baked}`;
  const data = useBookSpeakerData(bookId, language, chosenVoice, step);
  const { loading, voices, audiobooks, readyRow, chapterCount, refresh } = data;
  const [open, setOpen] = useState(false);

  // The choice of a voice that is gone is kept, in case that it is installed again.
  const isChosenGone = !readyRow && voices.length > 0 && !voices.some((voice) => voice.voice_id === chosenVoice);
  const selectedVoice = (isChosenGone ? undefined : chosenVoice) ?? readyRow?.voice_id ?? voices[0]?.voice_id ?? "";
  // What is made in another voice says nothing about this one.
  const job = running?.voiceId === selectedVoice ? running : undefined;
  const { phase, baked } = job ?? {};
  useEffect(() => {
    clientLogger.info("[useBookSpeaker] job", { bookId, phase: phase ?? null, baked: baked ?? null });
  }, [bookId, phase, baked]);
  const isVoiceDamaged = useDamagedVoicesStore(({ damaged }) => damaged.has(selectedVoice));
  const { start, pause, cancel } = useAudiobookJobStore.getState();
  const { choose } = useBookVoiceStore.getState();
  return {
    /** True until it is known which voices and audiobooks there are. */
    loading,
    language,
    voices,
    ready: readyRow?.status === "ready",
    partial: readyRow?.status === "partial",
    bakedChapters: baked ?? chapterCount,
    phase: phase ?? ("idle" satisfies "idle" | PrebakePhase),
    errored: phase === "error",
    paused: phase === "paused",
    /** The id of the chosen voice, empty when there is none. */
    selectedVoice,
    /** The chosen voice is damaged, so that trying again is no use. */
    isVoiceDamaged,
    isDiskFull: job?.isDiskFull === true,
    progress: {
      done: job?.done ?? 0,
      total: job?.total ?? 0,
      chapter: job?.chapter ?? "",
      sentence: job?.sentence ?? "",
    },
    /** Whether this speaker's own popover is open. */
    open,
    /** Chooses a voice. Nothing is made for it, unless audio is being made: then the chosen voice goes on with that. */
    selectVoice(voiceId: string) {
      choose(bookId, voiceId);
      // A failure of one voice is no reason not to offer another.
      if (phase === "error") cancel(bookId);
      const isSpoken = pickAudiobookRow(audiobooks, voiceId)?.status === "ready";
      if (phase === "generating" && voiceId !== selectedVoice && !isSpoken) start(bookId, voiceId, 0, refresh);
    },
    toggleOpen: () => setOpen((isOpen) => !isOpen),
    collapse: () => setOpen(false),
    /** Makes what is missing of the book's audio. */
    generate(voiceId: string) {
      choose(bookId, voiceId);
      start(bookId, voiceId, chapterCount, refresh, () => setOpen(false));
    },
    pause: () => pause(bookId),
    cancel: () => cancel(bookId),
    /** Deletes the selected audiobook. Gives the bytes that are free now. */
    async deleteAudio(): Promise<number> {
      setOpen(false);
      if (!readyRow) return 0;
      const { voice_id: voiceId, content_hash: contentHash } = readyRow;
      const bytes = await deleteAudiobook({ bookId, voiceId, contentHash });
      refresh();
      return bytes;
    },
  };
}

/** The state of the book's audio, in one word. */
export function speakerState({ phase, ready, partial }: BookSpeaker) {
  if (phase === "generating" || phase === "paused") return phase;
  return ready ? "ready" : partial ? "partial" : "idle";
}

const NOTHING_YET: SpeakerData & { loading: boolean } = { loading: true, voices: [], audiobooks: [], chapterCount: 0 };

/** What the database holds for the speaker, read anew whenever the job has come to another step. */
function useBookSpeakerData(bookId: string, language: string, chosenVoice: string | undefined, jobStep: string) {
  const [data, setData] = useState(NOTHING_YET);
  const [request, setRequest] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request reads anew, and so does each step
  useEffect(() => {
    let isCurrent = true;
    loadSpeakerData(bookId, language, chosenVoice).then(
      (loaded) => isCurrent && setData({ ...loaded, loading: false }),
      (error: unknown) => clientLogger.report.error("[useBookSpeaker] load failed", error, { bookId }),
    );
    return () => {
      isCurrent = false;
    };
  }, [bookId, language, chosenVoice, jobStep, request]);
  return { ...data, refresh: useCallback(() => setRequest((count) => count + 1), []) };
}

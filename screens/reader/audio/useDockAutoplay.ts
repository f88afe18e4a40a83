import { useEffect, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { ReaderAudioNotice } from "#core/speech/speaker/useReaderAudioNotice.ts";
import { useLatest } from "#design/interaction/useLatest.ts";
import type { ReaderAudio } from "./useReaderAudio.ts";

/** Whoever has waited for the audio to be made hears it, once, as soon as the page's chapter is there. */
export function useDockAutoplay({ hasAudio, isPlaying, toggle }: ReaderAudio, { testId }: ReaderAudioNotice): void {
  const hasWaited = useRef(false);
  const start = useLatest(toggle);
  const isReady = hasAudio && testId === undefined && !isPlaying;
  useEffect(() => {
    if (testId === "reader-generating") hasWaited.current = true;
    const want = hasWaited.current;
    clientLogger.info("[dock] autoplay", { want, ready: isReady, play: want && isReady });
    if (!want || !isReady) return;
    hasWaited.current = false;
    start.current();
  }, [testId, isReady, start]);
}

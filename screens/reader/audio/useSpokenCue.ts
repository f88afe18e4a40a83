import { useCallback, useSyncExternalStore } from "react";
import { type AudioCue, cueIndexAt } from "#core/speech/cues/vttCues.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";

/** The word that is being spoken. The element tells its time four times a second, which is too seldom for words. */
export function useSpokenCue(cues: readonly AudioCue[]): AudioCue | undefined {
  const index = useSyncExternalStore(
    watchTime,
    useCallback(() => cueIndexAt(cues, playbackTime()), [cues]),
  );
  return cues[index];
}

function playbackTime(): number {
  const { el, isPlaying, currentTime } = useAudiobookPlaybackStore.getState();
  return el && isPlaying ? el.currentTime : currentTime;
}

function watchTime(onChange: () => void): () => void {
  let frame = 0;
  const look = () => {
    frame = 0;
    onChange();
    lookAgain();
  };
  const lookAgain = () => {
    if (frame === 0 && useAudiobookPlaybackStore.getState().isPlaying) frame = requestAnimationFrame(look);
  };
  const unsubscribe = useAudiobookPlaybackStore.subscribe(() => {
    onChange();
    lookAgain();
  });
  lookAgain();
  return () => {
    unsubscribe();
    cancelAnimationFrame(frame);
  };
}

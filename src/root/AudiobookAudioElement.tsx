import { type RefObject, useEffect, useRef } from "react";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";

/** The one element that books are heard from. It stands beside the screens and outlives them. */
export function AudiobookAudioElement() {
  const ref = useRef<HTMLAudioElement>(null);
  useAudioElementEvents(ref);
  useMediaSessionActions();
  useMediaSessionMetadata();
  // biome-ignore lint/a11y/useMediaCaption: the words light up on the page as they are spoken
  return <audio ref={ref} className="dc-void" preload="none" data-testid="audiobook-audio" />;
}

function useAudioElementEvents(ref: RefObject<HTMLAudioElement | null>): void {
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const { attach, handleEnded, _onPlay, _onTime, _onError } = useAudiobookPlaybackStore.getState();
    const tellTime = () => _onTime(element.currentTime, element.duration || 0);
    const listeners = {
      play: () => _onPlay(true),
      pause() {
        // The time that was told last may be a word ago.
        tellTime();
        // At the end of a chapter the voice doesn't count as paused, as the next chapter begins at once.
        if (!element.ended) _onPlay(false);
      },
      ended: handleEnded,
      timeupdate: tellTime,
      error: () => _onError("audio-error"),
    };
    attach(element);
    for (const [event, listener] of Object.entries(listeners)) element.addEventListener(event, listener);
    return () => {
      attach(null);
      for (const [event, listener] of Object.entries(listeners)) element.removeEventListener(event, listener);
    };
  }, [ref]);
}

/** Lets the keys and menus of the system play, pause and skip. */
function useMediaSessionActions(): void {
  useEffect(() => {
    const { mediaSession } = navigator;
    if (!mediaSession) return;
    const { toggle, pause, prev, next } = useAudiobookPlaybackStore.getState();
    const actions = { play: () => toggle(0), pause, previoustrack: prev, nexttrack: next };
    const names = Object.keys(actions) as (keyof typeof actions)[];
    for (const name of names) mediaSession.setActionHandler(name, () => actions[name]());
    return () => {
      for (const name of names) mediaSession.setActionHandler(name, null);
    };
  }, []);
}

function useMediaSessionMetadata(): void {
  const title = useAudiobookPlaybackStore((state) => state.track?.title);
  const isPlaying = useAudiobookPlaybackStore((state) => state.isPlaying);
  useEffect(() => {
    const { mediaSession } = navigator;
    if (!mediaSession) return;
    mediaSession.playbackState = isPlaying ? "playing" : "paused";
    // Without a track there is no title: the system's own player would show it to whoever uses the computer next.
    mediaSession.metadata = title ? new MediaMetadata({ title }) : null;
  }, [title, isPlaying]);
}

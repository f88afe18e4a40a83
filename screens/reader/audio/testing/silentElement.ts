import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";

/**
 * An element for the player that plays, pauses and ends as a browser's does, without a sound. Its time stands still until
 * it is set, and its file ends when it is told so.
 */
export function attachSilentElement(): HTMLAudioElement {
  const element = document.createElement("audio");
  let paused = true;
  const { _onPlay, handleEnded, attach } = useAudiobookPlaybackStore.getState();
  const setPaused = (value: boolean) => {
    paused = value;
    _onPlay(!value);
  };
  Object.defineProperty(element, "paused", { get: () => paused });
  Object.assign(element, { play: async () => setPaused(false), pause: () => setPaused(true) });
  element.addEventListener("ended", () => {
    paused = true;
    handleEnded();
  });
  attach(element);
  return element;
}

// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { type AudiobookTrack, useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { byTestId, render } from "#design/testing/render.ts";
import { AudiobookAudioElement } from "./AudiobookAudioElement.tsx";

afterEach(() => vi.unstubAllGlobals());

test("a pause is one, unless it is the end of a chapter, and the keys of the system work as long as there is a voice", () => {
  const keys = new Map<string, (() => void) | null>();
  const mediaSession = { setActionHandler: (name: string, handler: () => void) => keys.set(name, handler) };
  vi.stubGlobal("navigator", { mediaSession });
  const { rerender } = render(<AudiobookAudioElement />);
  const audio = byTestId<HTMLAudioElement>("audiobook-audio");
  const tell = (event: string, ended: boolean) => {
    Object.defineProperty(audio, "ended", { value: ended, configurable: true });
    act(() => void audio.dispatchEvent(new Event(event)));
    return useAudiobookPlaybackStore.getState().isPlaying;
  };
  expect([tell("play", false), tell("pause", true), tell("pause", false)]).toEqual([true, true, false]);
  // The time that was told last may be a word ago.
  audio.currentTime = 3;
  tell("pause", false);
  // The length of the file isn't known yet.
  expect(useAudiobookPlaybackStore.getState()).toMatchObject({ currentTime: 3, durationSec: 0 });
  expect([...keys.keys()]).toEqual(["play", "pause", "previoustrack", "nexttrack"]);
  act(() => void audio.dispatchEvent(new Event("error")));
  expect(useAudiobookPlaybackStore.getState().error).toBe("audio-error");
  rerender(null);
  expect([...keys.values()]).toEqual([null, null, null, null]);
  expect(useAudiobookPlaybackStore.getState().el).toBeNull();
});

test("a chapter that has been heard is followed by the next, and each moment is known to the page", () => {
  const handleEnded = vi.fn();
  useAudiobookPlaybackStore.setState({ handleEnded });
  render(<AudiobookAudioElement />);
  const audio = byTestId<HTMLAudioElement>("audiobook-audio");
  expect(useAudiobookPlaybackStore.getState().el).toBe(audio);
  audio.currentTime = 5;
  act(() => void audio.dispatchEvent(new Event("timeupdate")));
  expect(useAudiobookPlaybackStore.getState().currentTime).toBe(5);
  act(() => void audio.dispatchEvent(new Event("ended")));
  expect(handleEnded).toHaveBeenCalledOnce();
});

test("the system's player shows what is heard, as long as it is, and its keys skip the right way", () => {
  class Metadata {
    readonly title: string;
    constructor({ title }: { title: string }) {
      this.title = title;
    }
  }
  const keys = new Map<string, () => void>();
  const mediaSession = {
    setActionHandler: (name: string, handler: () => void) => keys.set(name, handler),
    metadata: undefined as Metadata | null | undefined,
    playbackState: "none",
  };
  vi.stubGlobal("navigator", { mediaSession });
  vi.stubGlobal("MediaMetadata", Metadata);
  const pressed: string[] = [];
  const note = (key: string) => () => void pressed.push(key);
  useAudiobookPlaybackStore.setState({
    prev: note("back"),
    next: note("on"),
    toggle: note("play"),
    pause: note("pause"),
  });
  render(<AudiobookAudioElement />);
  const shown = (state: object) => {
    act(() => useAudiobookPlaybackStore.setState(state));
    return [mediaSession.metadata?.title, mediaSession.playbackState];
  };
  const track = { title: "Die Verwandlung" } as AudiobookTrack;
  expect(shown({ track, isPlaying: true })).toEqual(["Die Verwandlung", "playing"]);
  expect(shown({ isPlaying: false })).toEqual(["Die Verwandlung", "paused"]);
  expect(shown({ track: null })).toEqual([undefined, "paused"]);
  for (const key of ["previoustrack", "nexttrack", "play", "pause"]) keys.get(key)?.();
  expect(pressed).toEqual(["back", "on", "play", "pause"]);
});

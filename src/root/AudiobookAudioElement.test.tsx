// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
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
  // The last time that was told may be a word ago.
  audio.currentTime = 3;
  tell("pause", false);
  expect(useAudiobookPlaybackStore.getState().currentTime).toBe(3);
  expect([...keys.keys()]).toEqual(["play", "pause", "previoustrack", "nexttrack"]);
  rerender(null);
  expect([...keys.values()]).toEqual([null, null, null, null]);
});

import { expect, test } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { useBookVoiceStore } from "./useBookVoiceStore.ts";
import { useTtsSettingsStore } from "./useTtsSettingsStore.ts";

test("the speed and each book's voice are there after a restart", async () => {
  const { storage } = installMemoryPlatform();
  expect(useTtsSettingsStore.getState().defaultSpeed).toBe(1);
  useBookVoiceStore.getState().choose("a", "anna");
  useBookVoiceStore.getState().choose("b", "emil");
  useTtsSettingsStore.getState().setDefaultSpeed(1.5);
  const stored = [...storage];
  // A newer version of the program looks for them under the same names.
  expect([...storage.keys()].sort()).toEqual(["corvane-book-voice", "corvane-tts-settings"]);

  useBookVoiceStore.setState(useBookVoiceStore.getInitialState());
  useTtsSettingsStore.setState(useTtsSettingsStore.getInitialState());
  for (const [key, value] of stored) storage.set(key, value);
  await Promise.all([useBookVoiceStore, useTtsSettingsStore].map((store) => store.persist.rehydrate()));
  expect(useBookVoiceStore.getState().byBook).toEqual({ a: "anna", b: "emil" });
  expect(useTtsSettingsStore.getState().defaultSpeed).toBe(1.5);
});

import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { previewPiperVoice } from "./previewVoice.ts";

let audio: { onended?: () => void; onerror?: () => void; play: () => Promise<void> };
let freed: string[];
const speak = vi.fn(async () => new Uint8Array(4));

beforeEach(() => {
  vi.spyOn(console, "info").mockReturnValue();
  freed = [];
  vi.stubGlobal("corvane", { tts: { previewVoice: speak } });
  vi.spyOn(URL, "createObjectURL").mockReturnValue("blob:voice");
  vi.spyOn(URL, "revokeObjectURL").mockImplementation((url) => void freed.push(url));
  audio = { play: async () => {} };
  vi.stubGlobal(
    "Audio",
    class {
      constructor() {
        // biome-ignore lint/correctness/noConstructorReturn: the test has to end it
        return audio;
      }
    },
  );
});
afterEach(() => vi.unstubAllGlobals());

test("a voice has spoken when its sound has ended, and not before", async () => {
  let hasSpoken = false;
  const speaking = previewPiperVoice("anna", "Hallo").then(() => {
    hasSpoken = true;
  });
  await expect.poll(() => audio.onended).toBeDefined();
  expect([hasSpoken, freed]).toEqual([false, []]);
  expect(speak).toHaveBeenCalledWith("anna", "Hallo");
  audio.onended?.();
  await speaking;
  expect(freed).toEqual(["blob:voice"]);
});

test.each([
  ["plays", () => audio.onerror?.()],
  ["begins", () => {}],
])("a sound that breaks as it %s is a failure", async (when, breakOff) => {
  if (when === "begins") audio.play = async () => Promise.reject(new Error("no device"));
  const speaking = previewPiperVoice("anna", "Hallo");
  const failed = expect(speaking).rejects.toThrow("audio playback failed");
  await expect.poll(() => audio.onended).toBeDefined();
  breakOff();
  await failed;
  expect(freed).toEqual(["blob:voice"]);
});

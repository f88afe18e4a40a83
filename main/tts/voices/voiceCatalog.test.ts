/*
 * Gives the parser broken entries and one of many speakers beside good ones, and expects only the
 * good ones back with their file sizes.
 */
import { afterEach, expect, test, vi } from "vitest";
import { parseCatalog } from "./voiceCatalog.ts";

afterEach(() => void vi.unstubAllEnvs());

test("an entry that is broken, or of many speakers, costs its own voice and no other", () => {
  // With a base set, voiceRepo doesn't ask for the build's mirror host, which throws when there is
  // none.
  vi.stubEnv("CORVANE_TTS_VOICES_BASE", "https://voices.test");
  const anna = {
    key: "anna",
    name: "Anna",
    language: { code: "de_DE", name_native: "Deutsch" },
    quality: "low",
    files: { "anna.onnx": { size_bytes: 60 } },
  };
  const entries = [
    { ...anna, key: "" },
    { ...anna, language: null },
    { ...anna, files: "none" },
    { ...anna, num_speakers: 9 },
    null,
    anna,
    { ...anna, key: "emil", files: {} },
  ];
  const voices = parseCatalog(Object.fromEntries(entries.map((entry, at) => [String(at), entry])));
  expect(voices.map(({ id, files }) => [id, ...files.map(({ size }) => size)])).toEqual([
    ["anna", 60, 0],
    ["emil", 0, 0],
  ]);
});

/*
 * Runs the opening of recognizers against a fake engine whose calls are counted. The sessions that
 * openOcrForLanguage keeps belong to the module and outlive a test, so the order of the calls
 * matters: a count only grows when a new set of languages is asked for or the last try failed.
 */
import { expect, test, vi } from "vitest";
import { type OcrSession, setOcrEngineFactory } from "./ocrEngine.ts";
import { OCR_LANGUAGES } from "./ocrLanguages.ts";
import { canReadLanguage, openOcrForLanguage } from "./openOcrForLanguage.ts";

test("a recognizer that can't be loaded is tried again, one that is there stays", async () => {
  const dispose = vi.fn();
  const session = { ready: async () => {} } as OcrSession;
  const open = vi.fn(async () => session).mockRejectedValueOnce(new Error("offline"));
  setOcrEngineFactory(async () => ({
    open,
    dispose,
    wordsOf: vi.fn(),
    firstPass: ["en"],
    languages: async () => ["en", "zh-Hans"],
  }));
  await expect(openOcrForLanguage("de")).rejects.toThrow("offline");
  expect(dispose).toHaveBeenCalledOnce();
  // Both names come down to the key "de", so the second call gets the kept session and the engine
  // is opened just once more.
  expect([await openOcrForLanguage("de-AT"), await openOcrForLanguage("de")]).toEqual([session, session]);
  expect(open.mock.calls).toEqual([[["de"]], [["de"]]]);
  expect(dispose).toHaveBeenCalledOnce();
  // A Chinese book may be printed in either script.
  await openOcrForLanguage("zh");
  expect(open).toHaveBeenLastCalledWith(["zh-Hans", "zh-Hant"]);
  await openOcrForLanguage("zh-Hant");
  expect(open).toHaveBeenLastCalledWith(["zh-Hant"]);
  // One that nobody knows may look like any of them.
  await openOcrForLanguage("sv-SE");
  expect(open).toHaveBeenLastCalledWith(OCR_LANGUAGES);

  // Opening succeeds here and only ready() fails, which must drop the session as well, or "it"
  // would stay broken.
  const broken = { ready: () => Promise.reject(new Error("no model")) } as unknown as OcrSession;
  open.mockResolvedValueOnce(broken);
  await expect(openOcrForLanguage("it")).rejects.toThrow("no model");
  expect(await openOcrForLanguage("it")).toBe(session);
});

test("whether a language can be read is asked again after a failure", async () => {
  setOcrEngineFactory(() => Promise.reject(new Error("offline")));
  await expect(canReadLanguage("en")).rejects.toThrow("offline");
  const languages = async () => ["en", "zh-Hans"] as const;
  const dispose = vi.fn();
  setOcrEngineFactory(async () => ({ open: vi.fn(), dispose, wordsOf: vi.fn(), firstPass: ["en"], languages }));
  // The three questions share one engine, and "zh-TW" counts as readable because one of its two
  // scripts is.
  expect(await Promise.all(["en-GB", "zh-TW", "fr"].map(canReadLanguage))).toEqual([true, true, false]);
  // Nothing was read with it.
  expect(dispose).toHaveBeenCalledOnce();
});

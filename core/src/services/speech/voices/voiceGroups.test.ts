import { expect, test } from "vitest";
import { formatBytes } from "../formatBytes.ts";
import type { VoiceRow } from "../rows/voiceRows.ts";
import {
  effectiveVoiceLanguage,
  groupVoicesByBaseLanguage,
  voiceLanguageLabel,
  withInstalledVoices,
} from "./voiceGroups.ts";

const voice = (lang: string) => ({ id: lang, name: "Anna", lang, langName: `${lang}!`, quality: "low", files: [] });
const installedIn = (...languages: string[]) =>
  new Map(
    languages.map((lang) => {
      const row = { voice_id: lang, name: "Anna", lang, lang_name: `${lang}!`, quality: "low" };
      return [lang, row as VoiceRow];
    }),
  );

test("voices of all countries stand under their language, which is the picked one or one that is spoken", () => {
  const groups = groupVoicesByBaseLanguage(["en_GB", "de_DE", "en_US", "de_AT"].map(voice));
  expect(groups.map(([code, voices]) => [code, ...voices.map(({ id }) => id)])).toEqual([
    ["de", "de_DE", "de_AT"],
    ["en", "en_GB", "en_US"],
  ]);
  const shown = (picked: string, ...installed: string[]) =>
    effectiveVoiceLanguage(picked, groups, installedIn(...installed));
  expect([shown(""), shown("", "en_US"), shown("de", "en_US")]).toEqual(["de", "en", "de"]);
  expect(effectiveVoiceLanguage("", [], new Map())).toBe("");
});

test("an installed voice is there without the catalog, and once with it", () => {
  const installed = installedIn("de_DE");
  expect(withInstalledVoices([], installed)).toEqual([voice("de_DE")]);
  expect(withInstalledVoices([voice("de_DE"), voice("de_AT")], installed)).toHaveLength(2);
});

test.each([
  ["de_AT", "German"],
  ["pl_PL", "Polish"],
  ["x", "x"],
])("%s is called %s", (code, name) => expect(voiceLanguageLabel(code)).toBe(name));

test.each([
  [0, "0 B"],
  [1024, "1.0 KB"],
  [1.5 * 1024, "1.5 KB"],
  [1024 * 1024, "1 MB"],
  [60.3 * 1024 * 1024, "60 MB"],
])("%d bytes are %s", (bytes, label) => expect(formatBytes(bytes)).toBe(label));

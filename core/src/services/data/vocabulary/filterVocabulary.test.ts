import { expect, test } from "vitest";
import { filterVocabulary } from "./filterVocabulary.ts";
import type { ListedWord } from "./mirroredVocabulary.ts";

const listed = (word: string, meaning: string, createdAt: string, language = "de") =>
  ({ word, meaning, createdAt, language, bookTitle: language === "de" ? "Nebel" : null }) as ListedWord;
const words = [
  listed("Haus", "house", "2026-01-01"),
  listed("Schiff", "ship", "2026-01-03"),
  listed("phare", "lighthouse", "2026-01-02", "fr"),
];

test.each([
  ["", "all", "Schiff phare Haus"],
  ["HAUS", "all", "Haus"],
  ["house ", "all", "phare Haus"],
  ["nebel", "all", "Schiff Haus"],
  ["house", "fr", "phare"],
])("%j in %s finds %s, the newest first", (q, lang, found) => {
  const shown = filterVocabulary(words, { q, lang, time: "" });
  expect(shown.map(({ word }) => word).join(" ")).toBe(found);
});

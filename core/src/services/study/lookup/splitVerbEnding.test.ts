import { expect, test } from "vitest";
import { splitVerbEnding } from "./splitVerbEnding.ts";

test.each([
  ["parlons", "parler", "fr", "parl|ons"],
  ["Fahrt", "fahren", "de", "Fahr|t"],
  ["fährt", "fahren", "de", "fährt|"],
  ["went", "go", "en", "went|"],
  ["voit", "voir", "fr", "v|oit"],
  ["is", "en", "de", "is|"],
])("%s of %s", (form, infinitive, language, split) => {
  const { stem, ending } = splitVerbEnding(form, infinitive, language);
  expect(`${stem}|${ending}`).toBe(split);
});

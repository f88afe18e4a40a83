import { expect, test } from "vitest";
import { dividedVerb } from "../words/readVerbTable.ts";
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

test.each([
  ["zurückkommen", ["komme zurück", "kommst zurück"], "zurück·kommen"],
  ["antworten", ["antworte", "antwortest"], "antworten"],
  ["sich freuen", ["freue mich", "freust dich"], "sich freuen"],
])("%s with the forms %j is %s", (lemma, forms, divided) => {
  expect(dividedVerb(lemma, { tenses: ["Präsens"], conjugation: [forms] }, "de")).toBe(divided);
  expect(dividedVerb(lemma, undefined, "de")).toBe(lemma);
});

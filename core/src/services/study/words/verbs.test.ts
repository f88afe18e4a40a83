import { expect, test } from "vitest";
import { dividedVerb, readVerbTable } from "./readVerbTable.ts";
import { splitVerbEnding } from "./splitVerbEnding.ts";

test.each([
  ["parlons", "parler", "fr", "parl|ons"],
  ["Fahrt", "fahren", "de", "Fahr|t"],
  ["fährt", "fahren", "de", "fährt|"],
  ["went", "go", "en", "went|"],
  ["falamos", "falar", "pt", "fal|amos"],
  ["wachtte", "wachten", "nl", "wacht|te"],
  ["vivimos", "vivir", "es", "viv|imos"],
  ["dormite", "dormire", "it", "dorm|ite"],
  ["voit", "voir", "fr", "v|oit"],
  ["is", "en", "de", "is|"],
])("%s of %s", (form, infinitive, language, split) => {
  const { stem, ending } = splitVerbEnding(form, infinitive, language);
  expect(`${stem}|${ending}`).toBe(split);
});

test.each([
  ["zurückkommen", ["komme zurück", "kommst zurück"], "zurück·kommen"],
  ["antworten", ["antworte", "antwortest"], "antworten"],
  ["gehen", ["werde gehen", "wirst gehen"], "gehen"],
  ["sich freuen", ["freue mich", "freust dich"], "sich freuen"],
])("%s with the forms %j is %s", (lemma, forms, divided) => {
  expect(dividedVerb(lemma, { tenses: ["Präsens"], conjugation: [forms] }, "de")).toBe(divided);
  expect(dividedVerb(lemma, undefined, "de")).toBe(lemma);
});

test("only where verbs can be divided is a form's last word a prefix", () => {
  expect(dividedVerb("avoir", { tenses: ["présent"], conjugation: [["j'ai", "il a"]] }, "fr")).toBe("avoir");
});

test("a person that is written together with its verb is left out, too", () => {
  const table = { tenses: ["présent"], conjugation: [["j’ai", "tu as", "elle a"]] };
  expect(readVerbTable(table, "fr").forms).toEqual([["ai", "as", "a"]]);
});

test.each([
  { tenses: ["Presente"], conjugation: [["yo hablo", "hablas"]] },
  { tenses: "Presente", conjugation: [{ yo: "hablo", tú: "hablas" }] },
  { conjugation: { Presente: ["hablo", "hablas"] } },
  { tenses: ["Presente"], conjugation: [[{ person: "yo", form: "hablo" }, { form: "hablas" }]], perfekt: {} },
])("a table may be written as %j", (table) => {
  expect(readVerbTable(table, "es")).toEqual({ tenses: ["Presente"], forms: [["hablo", "hablas"]], perfekt: "" });
});

/*
 * Checks how verb forms are cut up for display and how a model's verb table is brought into one
 * shape. Tables pass through readVerbTable, which drops the persons and puts the forms in order by
 * tense; dividedVerb and soundVerbTable both build on its result. splitVerbEnding stands apart and
 * needs only a form, its infinitive and the language.
 */
import { expect, test } from "vitest";
import { dividedVerb, readVerbTable, soundVerbTable } from "./readVerbTable.ts";
import { splitVerbEnding } from "./splitVerbEnding.ts";

// The longest ending wins: "voir" loses "oir" and not "ir", which leaves "v". English has no
// endings listed, and "en" would leave an empty stem, so in both cases the form stays whole.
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

// "zurück" ends a form and also begins the lemma with a letter after it, so it is a prefix.
// "gehen" leaves nothing after itself and "sich" leaves a blank, so neither counts.
test.each([
  ["zurückkommen", ["komme zurück", "kommst zurück"], "zurück·kommen"],
  ["antworten", ["antworte", "antwortest"], "antworten"],
  ["gehen", ["werde gehen", "wirst gehen"], "gehen"],
  ["sich freuen", ["freue mich", "freust dich", "freut sich"], "sich freuen"],
])("%s with the forms %j is %s", (lemma, forms, divided) => {
  expect(dividedVerb(lemma, { tenses: ["Präsens"], conjugation: [forms] }, "de")).toBe(divided);
  // Without a table there are no forms to show a prefix, and the lemma comes back as it was.
  expect(dividedVerb(lemma, undefined, "de")).toBe(lemma);
});

test("only where verbs can be divided is a form's last word a prefix", () => {
  // The last word of "il a" also begins "avoir", so without the check on the language this would
  // be "a·voir".
  expect(dividedVerb("avoir", { tenses: ["présent"], conjugation: [["j'ai", "il a"]] }, "fr")).toBe("avoir");
});

// The person must fit the row, and one of several names is enough: "elle" fits "il/elle". In the
// last row "nous nous écrions" loses only its first "nous".
test.each([
  ["fr", "j’ai, tu as, elle a", "ai, as, a"],
  ["de", "ich sehe, du siehst, er/sie/es sieht", "sehe, siehst, sieht"],
  ["es", "yo limpio, tú limpias, él/ella/usted limpia", "limpio, limpias, limpia"],
  ["es", "(yo) me pongo, (tú) te pones, (él/ella) se pone", "me pongo, te pones, se pone"],
  ["fr", "je m'écrie, tu t'écries, il/elle s'écrie, nous nous écrions", "m'écrie, t'écries, s'écrie, nous écrions"],
])("the persons of a table in the language %s are left out: %s", (language, written, shown) => {
  const table = { tenses: ["t"], conjugation: [written.split(", ")] };
  const { tenses, forms } = readVerbTable(table, language);
  // On the second reading "m'écrie" has no person to lose, which leaves the whole list untouched;
  // otherwise "nous écrions" would shrink to "écrions".
  expect(forms).toEqual([shown.split(", ")]);
  // A table is remembered without the persons, and has to read the same again.
  expect(readVerbTable({ tenses, conjugation: forms }, language).forms).toEqual(forms);
});

test("the table of a word that has none isn't remembered", () => {
  // Each cell reads as empty, and named tenses alone don't make a table worth keeping.
  const table = { tenses: ["Present", "Past"], conjugation: [["N/A", "-"], ["none"]], perfekt: "N/A" };
  expect(soundVerbTable(table, "de")).toBeUndefined();
});

test("a table that goes by persons is turned round", () => {
  const [present, past] = ["halte hältst hält halten haltet halten", "hielt hieltst hielt hielten hieltet hielten"].map(
    (forms) => forms.split(" "),
  );
  // Six lists of two forms against two tenses: more lists than tenses, each as long as the tenses,
  // is what marks a table by person.
  const conjugation = present!.map((form, person) => [form, past![person]]);
  expect(readVerbTable({ tenses: ["Präsens", "Präteritum"], conjugation }, "de").forms).toEqual([present, past]);
});

// Without "tenses" the keys of the conjugation serve as names. Of a cell that is a record the last
// value is taken, so "form" has to come after "person". An empty record for the perfekt reads as
// an empty text.
test.each([
  { tenses: ["Presente"], conjugation: [["yo hablo", "hablas"]] },
  { tenses: "Presente", conjugation: [{ yo: "hablo", tú: "hablas" }] },
  { conjugation: { Presente: ["hablo", "hablas"] } },
  { tenses: ["Presente"], conjugation: [[{ person: "yo", form: "hablo" }, { form: "hablas" }]], perfekt: {} },
])("a table may be written as %j", (table) => {
  expect(readVerbTable(table, "es")).toEqual({ tenses: ["Presente"], forms: [["hablo", "hablas"]], perfekt: "" });
});

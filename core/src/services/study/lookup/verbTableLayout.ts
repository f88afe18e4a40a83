import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";

const VERB_PERSONS_BY_LANG: Readonly<Record<string, readonly string[]>> = {
  de: ["ich", "du", "er/sie/es", "wir", "ihr", "sie/Sie"],
  en: ["I", "you", "he/she/it", "we", "you (pl.)", "they"],
  fr: ["je", "tu", "il/elle", "nous", "vous", "ils/elles"],
  es: ["yo", "tú", "él/ella", "nosotros", "vosotros", "ellos/ellas"],
  it: ["io", "tu", "lui/lei", "noi", "voi", "loro"],
};

const PERFECT_TENSE_LABELS: Readonly<Record<string, string>> = { de: "Perfekt", fr: "Passé composé" };

interface Conjugation {
  tenses: string[];
  /** By tense, then by person. */
  forms: string[][];
  perfekt: string;
}

export interface ConjugationRows {
  tenses: string[];
  rows: { person: string; forms: { stem: string; ending: string }[] }[];
}

/** Tables come from models, and hold what these make of them. */
export function readVerbTable({ tenses, conjugation, perfekt }: VerbTable): Conjugation {
  return { tenses: textsOf(tenses), forms: listOf(conjugation).map(textsOf), perfekt: textsOf(perfekt)[0] ?? "" };
}

/** The persons that a table has rows for; none where each tense has a single form, as in English. */
export function verbTableLayout(
  table: VerbTable,
  language: string,
): { rows: readonly string[]; footnote?: { label: string; value: string } } {
  const { forms, perfekt } = readVerbTable(table);
  const isSingleForm = language === "en" || forms.every((ofTense) => ofTense.length <= 1);
  const label = PERFECT_TENSE_LABELS[language] ?? "Perfekt";
  return {
    rows: isSingleForm ? [] : (VERB_PERSONS_BY_LANG[language] ?? VERB_PERSONS_BY_LANG.de ?? []),
    ...(perfekt && { footnote: { label: isSingleForm ? label : `${label}:`, value: perfekt } }),
  };
}

/** The table as it is drawn: a row per person, or one per tense where each has a single form. */
export function conjugationRows(table: VerbTable, language: string): ConjugationRows {
  const { tenses, forms } = readVerbTable(table);
  const { rows: persons } = verbTableLayout(table, language);
  const cell = (tense: number, person: number) => ({ stem: forms[tense]?.[person] || "-", ending: "" });
  if (persons.length === 0) {
    return { tenses: [], rows: tenses.map((tense, at) => ({ person: tense, forms: [cell(at, 0)] })) };
  }
  return {
    tenses,
    rows: persons.map((person, row) => ({ person, forms: tenses.map((_tense, at) => cell(at, row)) })),
  };
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [value].filter((single) => single !== undefined && single !== null);
}

function textsOf(value: unknown): string[] {
  return listOf(value).map((text) => (typeof text === "string" ? text.trim() : ""));
}

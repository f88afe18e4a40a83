import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import { readVerbTable } from "../words/readVerbTable.ts";
import { compoundPast, verbPersons } from "../words/verbGrammar.ts";

export interface ConjugationRows {
  tenses: string[];
  rows: { person: string; forms: { stem: string; ending: string }[] }[];
}

/** The persons that a table has rows for; none where each tense has a single form, as in English. */
export function verbTableLayout(
  table: VerbTable,
  language: string,
): { rows: readonly string[]; footnote?: { label: string; value: string } } {
  const { forms, perfekt } = readVerbTable(table, language);
  const isSingleForm = language === "en" || forms.every((ofTense) => ofTense.length <= 1);
  const label = compoundPast(language)?.label ?? "Perfekt";
  return {
    rows: isSingleForm ? [] : verbPersons(language),
    ...(perfekt && { footnote: { label: isSingleForm ? label : `${label}:`, value: perfekt } }),
  };
}

/** The table as it is drawn: a row per person, or one per tense where each has a single form. */
export function conjugationRows(table: VerbTable, language: string): ConjugationRows {
  const { tenses, forms } = readVerbTable(table, language);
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

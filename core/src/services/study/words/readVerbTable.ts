import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import { formOf, listOf, textOf } from "./readAnswer.ts";
import { verbPersons } from "./verbGrammar.ts";

/** No language has more tenses or persons than this. */
const MAX_CELLS = 12;
const SEPARATING_LANGUAGES = ["de", "nl"];
/** The prompts describe each form in these words, and some models give them back. */
const DESCRIPTION =
  /^(?:a form per person|(?:base|past) form|past participle|third person .*|.* \+ .*|passé composé form)$/i;

export interface Conjugation {
  tenses: string[];
  /** The forms by tense, then by person. */
  forms: string[][];
  perfekt: string;
}

/** Reads a verb's table as a model gives it, in whatever shape. */
export function readVerbTable(table: unknown, language: string): Conjugation {
  const { tenses: names, conjugation, perfekt } = fieldsOf(table);
  // Some models name the tenses where the forms stand.
  const heads = names ?? (Array.isArray(conjugation) ? [] : Object.keys(fieldsOf(conjugation)));
  const tenses = cellsOf(heads).map((tense) => textOf(tense));
  const persons = verbPersons(language);
  const lists = cellsOf(conjugation).map((list) => cellsOf(list).map(formIn));
  // Other models give a list per person, and not one per tense.
  const isByPerson = lists.length > tenses.length && lists.every(({ length }) => length === tenses.length);
  const ofTenses = isByPerson ? tenses.map((_tense, at) => lists.map((list) => list[at] ?? "")) : lists;
  return { tenses, forms: ofTenses.map((forms) => withoutPersons(forms, persons)), perfekt: formIn(perfekt) };
}

/** The table as it may be remembered; undefined for one without a single form. */
export function soundVerbTable(table: unknown, language: string): VerbTable | undefined {
  const { tenses, forms: conjugation, perfekt } = readVerbTable(table, language);
  const hasForms = tenses.length > 0 && tenses.every(Boolean) && conjugation.flat().some(Boolean);
  return hasForms ? { tenses, conjugation, ...(perfekt && { perfekt }) } : undefined;
}

/** "auf·stehen": some forms have the prefix apart, as in "steht auf". Only these tell it from "ant·worten". */
export function dividedVerb(lemma: string, table: unknown, language: string): string {
  if (!SEPARATING_LANGUAGES.includes(language)) return lemma;
  const lastWords = readVerbTable(table, language)
    .forms.flat()
    .flatMap((form) => /\s(\S+)$/.exec(form)?.[1] ?? []);
  // The "sich" of "sich erinnern" is a word of its own.
  const prefix = lastWords.find((word) => lemma.startsWith(word) && /^\p{L}/u.test(lemma.slice(word.length)));
  return prefix ? `${prefix}·${lemma.slice(prefix.length)}` : lemma;
}

function cellsOf(value: unknown): unknown[] {
  return listOf(value).slice(0, MAX_CELLS);
}

/** The form in a cell, which may be a record such as {"person": "yo", "form": "hablo"}. */
function formIn(cell: unknown): string {
  const form = formOf(textOf(listOf(cell).at(-1)));
  return DESCRIPTION.test(form) ? "" : form;
}

/**
 * "ich gehe" is "gehe": the person stands beside it already. After "m'écrie", the "nous" of "nous écrions" is none, but
 * part of the verb.
 */
function withoutPersons(forms: string[], persons: readonly string[]): string[] {
  const verbs = forms.map((form, row) => withoutPerson(form, persons[row]));
  return verbs[0] === forms[0] ? forms : verbs;
}

/** Several persons may be named at once, "er/sie/es geht", or in brackets: "(yo) voy". */
function withoutPerson(form: string, person = ""): string {
  const [pronoun = "", ...verb] = form
    .replace(/^j['’]/i, "je ")
    .replace(/^\((.*?)\)/, "$1")
    .split(/\s+/);
  const [first = ""] = pronoun.toLowerCase().split("/", 1);
  const isSaid = verb.length > 0 && person.toLowerCase().split("/").includes(first);
  return isSaid ? verb.join(" ") : form;
}

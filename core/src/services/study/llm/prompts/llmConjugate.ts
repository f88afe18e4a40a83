import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, listOf } from "./ask.ts";
import { promptLanguage } from "./languageNames.ts";

/** The persons that the forms are asked for, in this order. Languages without a row are asked with the English one. */
const PROMPT_PERSONS_BY_LANG: Readonly<Record<string, string>> = {
  de: "ich, du, er/sie/es, wir, ihr, sie/Sie",
  en: "I, you, he/she/it, we, you, they",
  fr: "je, tu, il/elle, nous, vous, ils/elles",
  es: "yo, tú, él/ella, nosotros, vosotros, ellos/ellas",
  it: "io, tu, lui/lei, noi, voi, loro",
};

const COMPOUND_PAST: Readonly<Record<string, string>> = {
  de: "hat/ist + Partizip II",
  fr: "passé composé form",
};

/** Undefined when the model gave no table. */
export async function llmConjugate(
  verb: string,
  language: string,
  config: TranslationConfig,
): Promise<VerbTable | undefined> {
  const prompt = conjugationPrompt(verb, language);
  const answer = fieldsOf(await askForJson(config, "Conjugation assistant. JSON only.", prompt));
  const { tenses, conjugation, perfekt } = answer;
  if (!tenses || !conjugation) return undefined;
  return { tenses, conjugation, ...(perfekt != null && { perfekt }) };
}

/** The single words that a lemma appears as in a text. */
export async function llmLookupForms(lemma: string, language: string, config: TranslationConfig): Promise<string[]> {
  const prompt = `List EVERY distinct inflected surface form of the ${promptLanguage(language)} word "${lemma}" across tenses, persons, number and gender as applicable.
Bare single words ONLY: no pronouns, no articles, no multi-word phrases.
JSON only: {"forms": ["...", "..."]}`;
  const { forms } = fieldsOf(await askForJson(config, "Morphology assistant. JSON only.", prompt));
  return listOf(forms).filter((form) => typeof form === "string");
}

function conjugationPrompt(verb: string, language: string): string {
  if (language === "en") {
    return `Conjugate the English verb "${verb}". JSON only.
{"tenses": ["Present", "Past", "Past Participle", "3rd Person Sg."], "conjugation": [["base form"], ["past form"], ["past participle"], ["third person singular present"]]}`;
  }
  const persons = PROMPT_PERSONS_BY_LANG[language] ?? PROMPT_PERSONS_BY_LANG.en;
  const past = COMPOUND_PAST[language];
  return `Conjugate the ${promptLanguage(language)} verb "${verb}" for [${persons}]. JSON only, 2 tenses.
{"tenses": ["tense 1", "tense 2"], "conjugation": [["a form per person"], ["a form per person"]]${past ? `, "perfekt": "${past}"` : ""}}`;
}

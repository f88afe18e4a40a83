/*
 * Asks a model for a verb's table or for the inflected forms of a word, and passes the JSON to
 * shared readers that decide what is usable. Both go through askForJson, whose errors reach the
 * caller.
 */
import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import { withoutArticles } from "../../words/articles.ts";
import { recordsWith } from "../../words/readAnswer.ts";
import { soundVerbTable } from "../../words/readVerbTable.ts";
import { readForms } from "../../words/readWord.ts";
import { compoundPast, verbPersons } from "../../words/verbGrammar.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson } from "./ask.ts";
import { promptLanguage } from "./languageNames.ts";

/** Asks for a verb's table. Undefined when the model gave none, or only a part of it. */
export async function llmConjugate(
  verb: string,
  language: string,
  config: TranslationConfig,
): Promise<VerbTable | undefined> {
  const prompt = conjugationPrompt(verb, language);
  const { answer, isWhole } = await askForJson(config, "Conjugation assistant. JSON only.", prompt);
  // A table that breaks off would lack persons or tenses, so it is refused before it is read.
  return isWhole ? soundVerbTable(recordsWith(answer, ["conjugation"])[0], language) : undefined;
}

/** The single words that a lemma appears as in a text. */
export async function llmLookupForms(lemma: string, language: string, config: TranslationConfig): Promise<string[]> {
  const prompt = `List EVERY distinct inflected surface form of the ${promptLanguage(language)} word "${withoutArticles(lemma, language)}" across tenses, persons, number and gender as applicable.
Bare single words ONLY: no pronouns, no articles, no multi-word phrases.
JSON only: {"forms": ["...", "..."]}`;
  // Unlike the verb table, a list that breaks off is still used: the forms that did arrive are
  // each of use alone.
  const { answer } = await askForJson(config, "Morphology assistant. JSON only.", prompt);
  // Without a record that has "forms", the answer itself is tried as the only entry.
  return readForms(recordsWith(answer, ["forms"])[0]?.forms ?? [answer]);
}

function conjugationPrompt(verb: string, language: string): string {
  // English gets four columns with one form each, in place of a form per person.
  if (language === "en") {
    return `Conjugate the English verb "${verb}". JSON only.
{"tenses": ["Present", "Past", "Past Participle", "3rd Person Sg."], "conjugation": [["base form"], ["past form"], ["past participle"], ["third person singular present"]]}`;
  }
  // Only a language with a compound past has "perfekt" in the template; for others the field is
  // left out.
  const past = compoundPast(language)?.form;
  return `Conjugate the ${promptLanguage(language)} verb "${verb}" for [${verbPersons(language).join(", ")}]. JSON only, 2 tenses.
{"tenses": ["tense 1", "tense 2"], "conjugation": [["a form per person"], ["a form per person"]]${past ? `, "perfekt": "${past}"` : ""}}`;
}

/*
 * Builds one prompt for a word, sends it through `askForJson` and turns the first record with a
 * meaning into a `ReadWord`. The prompt changes with the languages and with `context`, so the
 * model is asked just for the fields that apply. An answer without a usable meaning ends in an
 * error, while one that broke off can still be returned, marked as not sound.
 */
import { POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import { recordsWith } from "../../words/readAnswer.ts";
import { type ReadWord, readWord } from "../../words/readWord.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, emptyAnswer, type OnRawText } from "./ask.ts";
import { joinedWordRules } from "./joinedWords.ts";
import { promptLanguage } from "./languageNames.ts";

/** How each language names the gender of a noun. */
const GENDERS: Readonly<Record<string, string>> = {
  de: "der/die/das",
  fr: "m/f",
  es: "m/f",
  it: "m/f",
  pt: "m/f",
  nl: "de/het",
};

/** Explains a word in the target language. `context` is the sentence that it stands in. */
export async function llmLookup(
  word: string,
  language: string,
  targetLanguage: string,
  config: TranslationConfig,
  context?: string,
  onRawText?: OnRawText,
): Promise<ReadWord> {
  const prompt = lookupPrompt(word, language, targetLanguage, context);
  const { answer, isWhole } = await askForJson(
    config,
    "Precise dictionary. JSON only, no markdown.",
    prompt,
    onRawText,
  );
  const [explained] = recordsWith(answer, ["meaning"]);
  const read = readWord(explained, word, language, targetLanguage);
  // The error carries the rejected meaning if there was one, otherwise the whole answer: "House"
  // as the meaning of "house" ends up in the message.
  if (!read) throw emptyAnswer(explained?.meaning || answer);
  // A meaning can be read from an answer that was cut off later, so both flags must hold before
  // the result counts as sound.
  return { ...read, isSound: read.isSound && isWhole };
}

function lookupPrompt(word: string, language: string, targetLanguage: string, context: string | undefined): string {
  const target = promptLanguage(targetLanguage);
  // Undefined for a language without an entry, such as "en"; the line about `nounInfo` is then
  // left out of the prompt.
  const genders = GENDERS[language];
  // Who reads in the language of the interface has nothing to translate.
  const isOwn = language === targetLanguage;
  const meaning = isOwn ? `short explanation in simple ${target} words` : `concise translation into ${target}`;
  return [
    `${promptLanguage(language)} dictionary. Word: "${word}"`,
    ...(context ? [`Context: "${context}"`] : []),
    "Respond with JSON only. Fields:",
    '- "word": the word itself',
    '- "base": lemma or dictionary form',
    `- "pos": one of ${POS_CATEGORIES.join("/")}`,
    `- "meaning": ${meaning} of the base form`,
    ...(context && !isOwn ? [`- "contextTranslation": natural translation of the context into ${target}`] : []),
    ...(genders
      ? [`- "nounInfo", only if it is a noun: {"gender": "${genders}", "plural": "plural form, or null"}`]
      : []),
    ...joinedWordRules(language, target),
    "",
    `Analyze: "${word}"`,
  ].join("\n");
}

import { fieldsOf } from "#core/base/json/fieldsOf.ts";
import type { NounInfo } from "#core/data/backend/records/vocabulary.ts";
import { POS_CATEGORIES } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import type { TranslationConfig } from "../types.ts";
import { askForJson, type OnRawText, textOf } from "./ask.ts";
import { promptLanguage } from "./languageNames.ts";

/** How each language names the gender of a noun. */
const GENDERS: Readonly<Record<string, string>> = { de: "der/die/das", fr: "le/la/l'", es: "m/f", it: "m/f" };

/** Explains a word in the target language. `context` is the sentence that it stands in. */
export async function llmLookup(
  word: string,
  language: string,
  targetLanguage: string,
  config: TranslationConfig,
  context?: string,
  onRawText?: OnRawText,
): Promise<LookupResult> {
  const prompt = lookupPrompt(word, language, targetLanguage, context);
  const answer = fieldsOf(await askForJson(config, "Precise dictionary. JSON only, no markdown.", prompt, onRawText));
  const pos = textOf(answer.pos, "other");
  const { nounInfo, contextTranslation } = answer;
  return {
    word: textOf(answer.word, word),
    base: textOf(answer.base, word),
    pos,
    posCategory: pos,
    meaning: textOf(answer.meaning),
    ...(typeof nounInfo === "object" && { nounInfo: nounInfo as NounInfo | null }),
    ...(typeof contextTranslation === "string" && { contextTranslation }),
    ...(context !== undefined && { sourceSentence: context }),
  };
}

function lookupPrompt(word: string, language: string, targetLanguage: string, context: string | undefined): string {
  const target = promptLanguage(targetLanguage);
  const genders = GENDERS[language];
  return [
    `${promptLanguage(language)} dictionary. Word: "${word}"`,
    ...(context ? [`Context: "${context}"`] : []),
    "Respond with JSON only. Fields:",
    '- "word": the word itself',
    '- "base": lemma or dictionary form',
    `- "pos": one of ${POS_CATEGORIES.join("/")}`,
    `- "meaning": concise translation into ${target}`,
    ...(context ? [`- "contextTranslation": natural translation of the context into ${target}`] : []),
    ...(genders ? [`- "nounInfo", only if it is a noun: {"gender": "${genders}", "plural": "plural form"}`] : []),
    ...(language === "fr" ? frenchRules(target) : []),
    "",
    `Analyze: "${word}"`,
  ].join("\n");
}

function frenchRules(target: string): string[] {
  return [
    'Elisions ("l\'eau", "d\'un", "j\'ai"): "word" keeps the full form, "base" is the expanded form ("le eau", "de un"), "meaning" that of the main word.',
    `Contractions ("au", "aux", "du", "des"): "base" is the expansion ("à les"), "meaning" explains the contraction in ${target} (for a Chinese reader: "介词 à 与冠词 les 的缩合").`,
  ];
}

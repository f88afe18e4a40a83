import type { UiLocale } from "#core/base/locale/uiLocales.ts";
import type { OnRawText } from "../prompts/ask.ts";
import { askAboutSentence } from "../prompts/askAboutSentence.ts";
import { llmAnalyze } from "../prompts/llmAnalyze.ts";
import { llmLookup } from "../prompts/llmLookup.ts";
import { llmTokenize } from "../prompts/llmTokenize.ts";
import type { TranslationConfig } from "../types.ts";

export type ThirdCase = "coloring" | "chat";

export interface ProbeAnswer {
  grade: "good" | "usable" | "weak";
  /** What the model said, or what was made of it. */
  shown: string;
}

/** One real request of the reader. `onRawText` hears the model's answer before it is understood. */
export type Probe = (config: TranslationConfig, targetLanguage: string, onRawText: OnRawText) => Promise<ProbeAnswer>;

// The catalogs quote these texts (`settings.probe…Ask`).
const LANGUAGE = "de";
const WORD = "Ungeziefer";
const CONTEXT = "zu einem ungeheueren Ungeziefer verwandelt";
const SENTENCE = "Als er eines Morgens erwachte, fand er sich zu einem ungeheueren Ungeziefer verwandelt.";
const QUESTION = "Warum schreibt der Autor Ungeziefer und nicht Käfer?";

/** The languages whose catalogs promise answers in that language. All others promise simplified Chinese. */
const OWN_LANGUAGE: readonly UiLocale[] = ["zh-HK", "ja", "ko", "ru"];

export function probeTargetLanguage(locale: UiLocale): string {
  return OWN_LANGUAGE.includes(locale) ? locale : "zh";
}

const lookup: Probe = async (config, targetLanguage, onRawText) => {
  let raw = "";
  await llmLookup(WORD, LANGUAGE, targetLanguage, config, CONTEXT, (text) => {
    raw = text;
    onRawText(text);
  });
  const isBareJson = /^[{[]/.test(raw) && /[}\]]$/.test(raw);
  return { grade: isBareJson ? "good" : "usable", shown: raw };
};

const analysis: Probe = async (config, targetLanguage, onRawText) => {
  const { sentences } = await llmAnalyze(SENTENCE, LANGUAGE, targetLanguage, config, onRawText);
  return graded(sentences[0]?.translation ?? "");
};

const coloring: Probe = async (config, _targetLanguage, onRawText) => {
  const { tokens } = await llmTokenize(SENTENCE, LANGUAGE, config, onRawText);
  return graded(tokens.map(({ word, posCategory }) => `${word}/${posCategory.toUpperCase()}`).join(" "));
};

const chat: Probe = async (config, targetLanguage) =>
  graded(await askAboutSentence(QUESTION, SENTENCE, targetLanguage, config));

function graded(shown: string): ProbeAnswer {
  return { grade: shown ? "good" : "weak", shown };
}

export function capabilityProbes(third: ThirdCase): readonly Probe[] {
  return [lookup, analysis, third === "chat" ? chat : coloring];
}

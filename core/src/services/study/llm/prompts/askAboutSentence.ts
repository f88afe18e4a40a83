/*
 * Puts a reader's question and the sentence it is about into one request to the config's provider,
 * and returns the reply as text.
 */
import { callLLMText } from "../call/callLLM.ts";
import { resolveEndpoint } from "../call/resolveEndpoint.ts";
import { apiKeyOf } from "../config/apiKeys.ts";
import type { TranslationConfig } from "../types.ts";
import { promptLanguage } from "./languageNames.ts";

/** The model's answer to a reader's own question, in plain words. */
export function askAboutSentence(
  question: string,
  sentence: string,
  targetLanguage: string,
  config: TranslationConfig,
): Promise<string> {
  // Nothing is caught here, so a failed call rejects to the caller.
  return callLLMText(
    resolveEndpoint(config),
    apiKeyOf(config),
    `You help a reader understand a book. Answer in ${promptLanguage(targetLanguage)} and quote the sentence you rely on.`,
    `Sentence: "${sentence}"\nQuestion: ${question}`,
  );
}

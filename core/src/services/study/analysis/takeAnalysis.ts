import { onOneLine } from "#core/base/language/onOneLine.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { isConfigPlausible } from "../llm/config/translationConfig.ts";
import { llmAnalyze } from "../llm/prompts/llmAnalyze.ts";
import { cannedAnalysis } from "./cannedAnalysis.ts";

type Analysis = Promise<AnalyzedSentence[]>;

/** The analyses that were begun before anybody asked for them. */
const prefetched = new Map<string, Analysis>();

/** The sentences of a passage, explained in the target language. */
export async function takeAnalysis(passage: string, language: string, targetLanguage: string): Analysis {
  const canned = await cannedAnalysis(passage, language, targetLanguage);
  if (canned) {
    clientLogger.info("[analysis] canned", { language, targetLanguage });
    return canned;
  }
  const key = analysisCacheKey(passage, language, targetLanguage);
  const begun = prefetched.get(key);
  if (!begun) return analyzeSentences(passage, language, targetLanguage);
  prefetched.delete(key);
  clientLogger.info("[analysis] prefetched", { language, targetLanguage });
  return begun;
}

/** Begins an analysis that will probably be asked for. Never fails. */
export async function prefetchAnalysis(passage: string, language: string, targetLanguage: string): Promise<void> {
  const key = analysisCacheKey(passage, language, targetLanguage);
  if (prefetched.has(key) || (await cannedAnalysis(passage, language, targetLanguage))) return;
  if (!(await isConfigPlausible())) return;
  clientLogger.info("[analysis] prefetch", { language, targetLanguage });
  const analysis = analyzeSentences(passage, language, targetLanguage);
  prefetched.set(key, analysis);
  try {
    await analysis;
  } catch (error) {
    prefetched.delete(key);
    clientLogger.report.warn("[analysis] prefetch failed", error, { language, targetLanguage });
  }
}

async function analyzeSentences(passage: string, language: string, targetLanguage: string): Analysis {
  return (await llmAnalyze(passage, language, targetLanguage, await requireLLM("analyze"))).sentences;
}

function analysisCacheKey(passage: string, language: string, targetLanguage: string): string {
  return `${language}|${targetLanguage}|${onOneLine(passage)}`;
}

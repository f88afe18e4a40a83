import { analytics } from "#core/base/analytics/analytics.ts";
import { WordLookup, WordLookupBlocked, WordLookupFail } from "#core/base/analytics/analyticsEvents.ts";
import { HttpError } from "#core/base/http/HttpError.ts";
import type { DictionaryEntry } from "#core/data/backend/records/vocabulary.ts";
import { answerInTime } from "#core/data/mirror/answerInTime.ts";
import { getDictionaryRepository } from "#core/data/repositories.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { isExpectedLlmFailure, llmFailureReason } from "../llm/failures/llmErrors.ts";
import { featureUsesLocal } from "../llm/local/featureUsesLocal.ts";
import { llmLookup } from "../llm/prompts/llmLookup.ts";
import { readWord } from "../words/readWord.ts";
import { readDictCache, upsertServerDictionary, writeDictCache } from "./dictionaryCaches.ts";
import { answerFor, type WordInSentence } from "./spellings.ts";

interface Hit {
  result: LookupResult;
  cache: "local" | "dict" | "llm";
}

/**
 * Explains a word in the target language: from this computer, from the dictionary that all readers share, or by the
 * language model, whose answer both remember. `context` is the sentence that the word stands in.
 */
export async function lookupWord(
  word: string,
  language: string,
  targetLanguage: string,
  context?: string,
): Promise<LookupResult> {
  const startedAt = performance.now();
  try {
    const { result, cache } = await findWord({ word, language, sentence: context }, targetLanguage);
    analytics.track(WordLookup, { language, cache, duration_ms: Math.round(performance.now() - startedAt) });
    return context ? { ...result, sourceSentence: context } : result;
  } catch (error) {
    const reason = llmFailureReason(error);
    analytics.track(isExpectedLlmFailure(reason) ? WordLookupBlocked : WordLookupFail, { language, reason });
    throw error;
  }
}

async function findWord(place: WordInSentence, targetLanguage: string): Promise<Hit> {
  const { word, language } = place;
  const cached = await readDictCache(place, targetLanguage);
  if (cached?.isSound) return { result: cached.result, cache: "local" };

  let mended: Hit | undefined = cached && { result: cached.result, cache: "local" };
  try {
    const shared = await askSharedDictionary(word, language, targetLanguage);
    const entry = answerFor(place, readWord(shared, word, language, targetLanguage));
    if (entry?.isSound) {
      void writeDictCache(place, targetLanguage, entry.result);
      return { result: entry.result, cache: "dict" };
    }
    mended ??= entry && { result: entry.result, cache: "dict" };
    return { result: await lookupWithLlm(place, targetLanguage), cache: "llm" };
  } catch (error) {
    // The readable part of a damaged answer will do until there is a better one.
    if (mended) return mended;
    throw error;
  }
}

/** Whether the shared dictionary gave no answer when it was last asked. */
let isDictionarySilent = false;

/**
 * Asks the dictionary that all readers share. While it is silent, a model of this computer can answer at once; one that
 * costs money waits for the dictionary.
 */
async function askSharedDictionary(
  word: string,
  language: string,
  targetLanguage: string,
): Promise<DictionaryEntry | null> {
  const answer = fetchDictionaryEntry(word, language, targetLanguage);
  answer.then(
    () => {
      isDictionarySilent = false;
    },
    () => {
      isDictionarySilent = true;
    },
  );
  const isLocal = await featureUsesLocal("lookup");
  if (isLocal && isDictionarySilent) return null;
  return answerInTime(answer, async () => {
    isDictionarySilent = true;
    return isLocal ? null : undefined;
  });
}

/** The dictionary's entry; null for a word that it doesn't know, or refuses. */
async function fetchDictionaryEntry(
  word: string,
  language: string,
  targetLanguage: string,
): Promise<DictionaryEntry | null> {
  try {
    return (await getDictionaryRepository().lookup(word, language, targetLanguage)).entry ?? null;
  } catch (error) {
    if (error instanceof HttpError) return null;
    throw error;
  }
}

async function lookupWithLlm(place: WordInSentence, targetLanguage: string): Promise<LookupResult> {
  const { word, language, sentence } = place;
  const config = await requireLLM("lookup");
  const { result, isSound } = await llmLookup(word, language, targetLanguage, config, sentence);
  if (isSound) {
    void writeDictCache(place, targetLanguage, result);
    void upsertServerDictionary(result, language, targetLanguage);
  }
  return result;
}

/** Has the shared dictionary's answer at hand before the word is tapped. */
export async function prefetchDictEntry(word: string, language: string, targetLanguage: string): Promise<void> {
  const place = { word, language };
  if (await readDictCache(place, targetLanguage)) return;
  const shared = await fetchDictionaryEntry(word, language, targetLanguage);
  const entry = readWord(shared, word, language, targetLanguage);
  if (entry?.isSound) await writeDictCache(place, targetLanguage, entry.result);
}

/** What the shared dictionary says of a word: "plain-noun" for a noun in its dictionary form, null for nothing. */
export async function nounKindOf(
  word: string,
  language: string,
  targetLanguage: string,
): Promise<"plain-noun" | "noun" | "other" | null> {
  const shared = await fetchDictionaryEntry(word, language, targetLanguage);
  const entry = readWord(shared, word, language, targetLanguage);
  if (!entry) return null;
  const { posCategory, nounInfo, base } = entry.result;
  if (posCategory !== "noun") return "other";
  return nounInfo && base.toLowerCase() === word.toLowerCase() ? "plain-noun" : "noun";
}

import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getDictCache } from "#core/data/dictionary/DictCache.ts";
import { getDictionaryRepository } from "#core/data/repositories.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { type ReadWord, readWord } from "../words/readWord.ts";

/** What this computer remembers of a word. */
export async function readDictCache(
  word: string,
  language: string,
  targetLanguage: string,
): Promise<ReadWord | undefined> {
  return readWord(await getDictCache().get<unknown>(word, language, targetLanguage), word, language, targetLanguage);
}

/**
 * Remembers an answer on this computer, without the sentence that the word stood in: it is for any sentence. Never
 * fails.
 */
export async function writeDictCache(
  word: string,
  language: string,
  targetLanguage: string,
  { sourceSentence: _sentence, contextTranslation: _translation, ...answer }: LookupResult,
): Promise<void> {
  try {
    await getDictCache().set<LookupResult>(word, language, targetLanguage, answer);
  } catch (error) {
    clientLogger.warn("[lookupWord] dict cache write failed", error, { word, language });
  }
}

/** Shares an answer with all readers. Never fails. */
export async function upsertServerDictionary(
  { word, pos, posCategory, base, meaning, nounInfo }: LookupResult,
  language: string,
  targetLang: string,
): Promise<void> {
  const entry = { word, language, targetLang, pos, posCategory, baseForm: base, meaning, nounInfo: nounInfo ?? null };
  try {
    await getDictionaryRepository().upsert(entry);
  } catch (error) {
    clientLogger.error("[lookupWord] dictionary L2 write failed", error, { word, language });
  }
}

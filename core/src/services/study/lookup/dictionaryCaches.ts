import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { getDictCache } from "#core/data/dictionary/DictCache.ts";
import { getDictionaryRepository } from "#core/data/repositories.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { type ReadWord, readWord } from "../words/readWord.ts";
import { answerFor, spellingOf, spellingsOf, type WordInSentence } from "./spellings.ts";

/** What this computer remembers of a word that stands at this place. */
export async function readDictCache(place: WordInSentence, targetLanguage: string): Promise<ReadWord | undefined> {
  const { word, language } = place;
  for (const spelling of spellingsOf(place)) {
    const stored = await getDictCache().get<unknown>(spelling, language, targetLanguage);
    const read = readWord(stored, word, language, targetLanguage);
    const answer = spelling.includes(" ") ? read : answerFor(place, read);
    if (answer) return answer;
  }
  return undefined;
}

/**
 * Remembers an answer on this computer, without the sentence that the word stood in: it is for any sentence. Never
 * fails.
 */
export async function writeDictCache(
  place: WordInSentence,
  targetLanguage: string,
  { sourceSentence: _sentence, contextTranslation: _translation, ...answer }: LookupResult,
): Promise<void> {
  const { language } = place;
  const word = spellingOf(answer, place);
  try {
    await getDictCache().set<LookupResult>(word, language, targetLanguage, { ...answer, word });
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

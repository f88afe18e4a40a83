import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VerbTable } from "#core/data/backend/records/vocabulary.ts";
import { getDictionaryRepository } from "#core/data/repositories.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { isConfigPlausible } from "../llm/config/translationConfig.ts";
import { llmConjugate } from "../llm/prompts/llmConjugate.ts";
import { readVerbTable } from "../words/readVerbTable.ts";
import { readDictCache, upsertServerDictionary, writeDictCache } from "./dictionaryCaches.ts";
import type { WordInSentence } from "./spellings.ts";

/** The conjugation of a word that was looked up before; asks the model when it isn't known. */
export async function loadVerbTable(
  word: string,
  language: string,
  targetLanguage: string,
): Promise<VerbTable | undefined> {
  const place = { word, language };
  const cached = await readDictCache(place, targetLanguage);
  if (cached?.result.verbTable) return cached.result.verbTable;
  const verbTable = await llmConjugate(word, language, await requireLLM("lookup"));
  if (verbTable) await rememberVerbTable(verbTable, place, targetLanguage);
  return verbTable;
}

/** Adds the table to what is remembered of the word. False when nothing is remembered of it. */
async function rememberVerbTable(
  verbTable: VerbTable,
  place: WordInSentence,
  targetLanguage: string,
): Promise<boolean> {
  const cached = await readDictCache(place, targetLanguage);
  if (!cached?.isSound) return false;
  await writeDictCache(place, targetLanguage, { ...cached.result, verbTable });
  return true;
}

/**
 * Conjugates a verb that was just looked up, for the card and for both dictionaries. Never fails: without a model there is
 * no table.
 */
export async function fetchVerbTable(
  result: LookupResult,
  word: string,
  language: string,
  targetLanguage: string,
  onTable: (result: LookupResult) => void = () => {},
): Promise<void> {
  try {
    const verbTable = await llmConjugate(result.base || word, language, await requireLLM("lookup"));
    if (!verbTable) return;
    onTable({ ...result, verbTable });
    const place = { word, language, sentence: result.sourceSentence };
    if (!(await rememberVerbTable(verbTable, place, targetLanguage))) return;
    await upsertServerDictionary(result, language, targetLanguage);
    await appendForms(word, language, targetLanguage, verbTableForms(verbTable, language, result.base));
  } catch (error) {
    if (!(await isConfigPlausible())) return;
    clientLogger.error("[lookupWord] verb table lookup failed", error, { word, language });
  }
}

async function appendForms(word: string, language: string, targetLang: string, forms: string[]): Promise<void> {
  if (forms.length === 0) return;
  try {
    await getDictionaryRepository().appendForms({ word, language, targetLang, forms });
  } catch (error) {
    clientLogger.error("[lookupWord] forms append failed", error, { word, language });
  }
}

/** Every word of the table but the lemma, each once. */
function verbTableForms(table: VerbTable, language: string, lemma: string): string[] {
  const { forms, perfekt } = readVerbTable(table, language);
  const words = [...forms.flat(), ...perfekt.split(/\s+/)];
  return [...new Set(words)].filter((form) => form !== "" && form !== lemma);
}

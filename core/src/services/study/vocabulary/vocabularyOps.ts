import { analytics } from "#core/base/analytics/analytics.ts";
import { Milestone, WordMark, WordMarkFail, WordUnmark, WordUnmarkFail } from "#core/base/analytics/analyticsEvents.ts";
import { ioFailReason } from "#core/base/analytics/buckets.ts";
import { noteWordMarked } from "#core/base/analytics/readingMetrics.ts";
import { httpStatusOf } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { getDictCache } from "#core/data/dictionary/DictCache.ts";
import { ownersPresence } from "#core/data/mirror/owner.ts";
import { getVocabularyRepository } from "#core/data/repositories.ts";
import { normalizePos } from "#core/data/vocabulary/partsOfSpeech.ts";
import { normalizeForms } from "#core/data/vocabulary/wordForms.ts";
import type { LookupResult } from "#core/reader/readerState.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { llmLookupForms } from "../llm/prompts/llmConjugate.ts";
import { spellingOf } from "../lookup/spellings.ts";
import { withoutArticles } from "../words/articles.ts";
import type { MarkPayload } from "./buildMarkPayload.ts";
import { meaningsSince } from "./meaningsSince.ts";

const VOCAB_LOAD_PAGE_SIZE = 100;

/** None of the functions in this file ever fails: what goes wrong is logged, and told by null or false. */

/**
 * Puts a word into the vocabulary. `onRefined` gets the entry again once the model has said in which forms the word may
 * appear.
 */
export async function markWordInVocabulary(
  bookId: string,
  page: number,
  { extra, ...word }: MarkPayload,
  onRefined: (entry: VocabularyEntry) => void = () => {},
): Promise<VocabularyEntry | null> {
  const { language } = word;
  const lemma = word.baseForm ?? word.word;
  const startedAt = performance.now();
  const reader = ownersPresence();
  try {
    const forms = normalizeForms([...(extra.forms ?? []), word.word, lemma]);
    const { entry, first } = await getVocabularyRepository().create({ bookId, page, ...word, ...extra, forms });
    clientLogger.info("[vocabularyOps] marked", { word: word.word, ms: Math.round(performance.now() - startedAt) });
    analytics.track(WordMark, { language });
    noteWordMarked();
    if (first) analytics.track(Milestone, { step: "first-word" });
    void refineMarkForms(entry, lemma, language, reader).then((refined) => refined && onRefined(refined));
    return entry;
  } catch (error) {
    const status = httpStatusOf(error);
    analytics.track(WordMarkFail, { language, reason: ioFailReason(status) });
    clientLogger.report.error("[vocabularyOps] mark non-ok", error, { bookId, word: word.word, status });
    return null;
  }
}

/** Stores the forms in which the word may appear. Null when nobody knows more of them than it was marked with. */
async function refineMarkForms(
  entry: VocabularyEntry,
  lemma: string,
  language: string,
  reader: AbortSignal,
): Promise<VocabularyEntry | null> {
  const startedAt = performance.now();
  const generated = await generateLemmaForms(lemma, language);
  if (reader.aborted) return null;
  const ms = Math.round(performance.now() - startedAt);
  clientLogger.info("[vocabularyOps] forms generated", { lemma, generated: generated.length, ms });
  if (generated.length === 0) return null;
  const forms = normalizeForms([...generated, entry.word, lemma, withoutArticles(lemma, language)]);
  try {
    const answer = await getVocabularyRepository().migrate(entry.id, { word: entry.word, baseForm: lemma, forms });
    // The screen knows the entry by the id that it was made with.
    return { ...entry, ...answer.entry, id: entry.id };
  } catch (error) {
    clientLogger.report.warn("[vocabularyOps] mark-time forms write failed", error, { id: entry.id, lemma });
    return null;
  }
}

async function generateLemmaForms(lemma: string, language: string): Promise<string[]> {
  const config = await requireLLM("lookup").catch(() => null);
  if (!config) return [];
  try {
    return normalizeForms(await llmLookupForms(lemma, language, config));
  } catch (error) {
    clientLogger.report.warn("[vocabularyOps] mark-time form generation failed", error, { lemma });
    return [];
  }
}

export async function unmarkVocabularyEntry(entryId: string): Promise<boolean> {
  try {
    await getVocabularyRepository().deleteById(entryId);
    analytics.track(WordUnmark);
    return true;
  } catch (error) {
    const status = httpStatusOf(error);
    analytics.track(WordUnmarkFail, { reason: ioFailReason(status) });
    clientLogger.report.error("[vocabularyOps] unmark non-ok", error, { entryId, status });
    return false;
  }
}

/** All words of a book. Words that wait to be sent come with every page of the list, so each is kept once. */
export async function loadBookVocabulary(bookId: string): Promise<VocabularyEntry[] | null> {
  const entries = new Map<string, VocabularyEntry>();
  try {
    for (let page = 1; ; page += 1) {
      const answer = await getVocabularyRepository().listByBook(bookId, page, VOCAB_LOAD_PAGE_SIZE);
      for (const entry of answer.entries) entries.set(entry.id, entry);
      if (entries.size >= answer.total || answer.entries.length < VOCAB_LOAD_PAGE_SIZE) return [...entries.values()];
    }
  } catch (error) {
    clientLogger.report.error("[vocabularyOps] load non-ok", error, { bookId, status: httpStatusOf(error) });
    return null;
  }
}

/** Lets a tap on a word of the vocabulary be answered by this computer, also when it was marked on another one. */
export async function seedDictCacheFromVocabulary(
  entries: readonly VocabularyEntry[],
  targetLanguage: string,
): Promise<void> {
  const since = meaningsSince(targetLanguage);
  const words = entries
    .filter(({ word, language, meaning, createdAt }) => word && language && meaning && createdAt >= since)
    .map(({ language, ...entry }) => {
      const answer = vocabEntryToLookup({ language, ...entry });
      return { word: answer.word, language, targetLanguage, entry: answer };
    });
  try {
    await getDictCache().addMissing(words);
    clientLogger.info("[vocabularyOps] lookup cache seeded", { count: words.length, targetLanguage });
  } catch (error) {
    clientLogger.report.warn("[vocabularyOps] dict cache seed failed", error, { count: words.length });
  }
}

function vocabEntryToLookup(entry: VocabularyEntry): LookupResult {
  const { word, language, context, pos, baseForm, meaning, verbTable, nounInfo } = entry;
  const posCategory = normalizePos(entry.posCategory);
  const answer = {
    // A noun may be listed by its article, which nobody taps.
    word: posCategory === "noun" ? withoutArticles(word, language) : word,
    pos: pos ?? "",
    posCategory,
    base: baseForm ?? word,
    meaning,
    ...(verbTable && { verbTable }),
    ...(nounInfo && { nounInfo }),
  };
  return { ...answer, word: spellingOf(answer, { word: answer.word, language, sentence: context ?? "" }) };
}

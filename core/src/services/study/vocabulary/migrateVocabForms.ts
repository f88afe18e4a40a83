import { HttpError } from "#core/base/http/HttpError.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { ownersPresence } from "#core/data/mirror/owner.ts";
import { getDictionaryRepository, getVocabularyRepository } from "#core/data/repositories.ts";
import { normalizeForms } from "#core/data/vocabulary/wordForms.ts";
import { requireLLM } from "../llm/call/requireLLM.ts";
import { llmLookupForms } from "../llm/prompts/llmConjugate.ts";
import { withoutArticles } from "../words/articles.ts";
import { readNoun } from "../words/nouns.ts";

/** The migrations that are under way, by book id. */
const running = new Map<string, Promise<VocabularyEntry[]>>();

/**
 * Makes one entry of those that stand for one lemma, such as "ging" and "geht", and names it after the lemma. Takes the
 * entries of one book and gives its new list; never fails. A book that this is under way for is not begun again.
 */
export function migrateVocabForms(entries: VocabularyEntry[], targetLanguage: string): Promise<VocabularyEntry[]> {
  const bookId = entries[0]?.bookId;
  if (!bookId) return Promise.resolve(entries);
  const migration =
    running.get(bookId) ?? runFormsMigration(entries, targetLanguage).finally(() => running.delete(bookId));
  running.set(bookId, migration);
  return migration;
}

async function runFormsMigration(entries: VocabularyEntry[], targetLanguage: string): Promise<VocabularyEntry[]> {
  const groups = [...Map.groupBy(entries, (entry) => lemmaOf(entry).toLowerCase()).values()];
  if (!groups.some(needsMigration)) return entries;
  const reader = ownersPresence();
  const migrated: VocabularyEntry[] = [];
  for (const group of groups) {
    const merged = needsMigration(group) ? await migrateLemmaGroup(group, targetLanguage, reader) : null;
    if (reader.aborted) return entries;
    migrated.push(...(merged ? [merged] : group));
  }
  return migrated;
}

/** A noun that was stored without its article, or with two, gets the right one. */
function lemmaOf(entry: VocabularyEntry): string {
  const lemma = entry.baseForm || entry.word;
  return readNoun(lemma, entry, entry.language)?.headword ?? lemma;
}

function needsMigration(group: VocabularyEntry[]): boolean {
  return group.length > 1 || group.some((entry) => entry.forms === null || entry.word !== lemmaOf(entry));
}

/** Merges the entries of one lemma. Null when nothing could be written; then nothing is deleted either. */
async function migrateLemmaGroup(
  group: VocabularyEntry[],
  targetLanguage: string,
  reader: AbortSignal,
): Promise<VocabularyEntry | null> {
  const survivor = group.reduce((oldest, entry) => (entry.createdAt < oldest.createdAt ? entry : oldest));
  const lemma = lemmaOf(survivor);
  const stored = normalizeForms(group.flatMap(({ forms }) => forms ?? []));
  const known = stored.length > 0 ? stored : await formsForLemma(lemma, survivor.language, targetLanguage);
  if (reader.aborted) return null;
  const alone = withoutArticles(lemma, survivor.language);
  const forms = normalizeForms([...known, ...group.map(({ word }) => word), lemma, alone]);

  let merged: VocabularyEntry;
  try {
    const answer = await getVocabularyRepository().migrate(survivor.id, { word: lemma, baseForm: lemma, forms });
    merged = { ...survivor, ...answer.entry, id: survivor.id };
  } catch (error) {
    clientLogger.report.error("[vocabFormsMigration] migrate write failed", error, { lemma, survivorId: survivor.id });
    return null;
  }
  clientLogger.report.info("[vocabFormsMigration] rewrote entry", {
    survivorId: survivor.id.slice(0, 8),
    before: group.map(({ word, baseForm, forms }) => ({ word, baseForm, forms })),
    after: { word: merged.word, baseForm: merged.baseForm, forms: merged.forms },
  });
  for (const { id } of group.filter((entry) => entry !== survivor)) {
    try {
      await getVocabularyRepository().deleteById(id);
    } catch (error) {
      clientLogger.report.warn("[vocabFormsMigration] loser delete failed (already gone?)", error, { loserId: id });
    }
  }
  return merged;
}

/** The forms of a lemma, from the model or else the shared dictionary; an empty list when neither gives any. */
async function formsForLemma(lemma: string, language: string, targetLanguage: string): Promise<string[]> {
  try {
    const forms = normalizeForms(await llmLookupForms(lemma, language, await requireLLM()));
    if (forms.length > 0) return forms;
  } catch (error) {
    clientLogger.report.warn("[vocabFormsMigration] form generation failed", error, { lemma });
  }
  try {
    const { entry } = await getDictionaryRepository().lookup(lemma, language, targetLanguage);
    return normalizeForms(entry?.forms);
  } catch (error) {
    if (!(error instanceof HttpError)) {
      clientLogger.report.warn("[vocabFormsMigration] dict forms lookup failed", error, { lemma });
    }
    return [];
  }
}

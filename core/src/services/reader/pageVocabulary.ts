import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { type MarkedWordsMap, markedEntryOf } from "#core/data/vocabulary/wordForms.ts";
import { splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";

/** The entries whose words stand on a page, each once, in the order in which they first occur. */
export function pageVocabularyEntries(markedWords: MarkedWordsMap, pageDisplayText: string): VocabularyEntry[] {
  if (markedWords.size === 0) return [];
  const onPage = splitWordTokens(pageDisplayText).map((token) => markedEntryOf(markedWords, token));
  return [...new Set(onPage)].filter((entry) => entry !== undefined);
}

/** The number, from 1, that stands beside a marked word and in the margin's list, by the id of its entry. */
export function vocabMarginNumbers(entries: readonly VocabularyEntry[]): ReadonlyMap<string, number> {
  return new Map(entries.map(({ id }, at) => [id, at + 1]));
}

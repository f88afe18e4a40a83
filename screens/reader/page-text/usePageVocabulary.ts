import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import type { MarkedWordsMap } from "#core/data/vocabulary/wordForms.ts";
import { pageVocabularyEntries, vocabMarginNumbers } from "#core/reader/pageVocabulary.ts";
import type { ReaderState } from "#core/reader/readerState.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";

interface PageVocabulary {
  entries: readonly VocabularyEntry[];
  numbers: ReadonlyMap<string, number>;
}

const none: PageVocabulary = { entries: [], numbers: new Map() };

/** The latest result is kept, since the text and the margin of a page ask for the same. */
let latest: { markedWords: MarkedWordsMap; displayText: string; vocabulary: PageVocabulary } | undefined;

/** The marked words of the page on screen, numbered as in its margin. The compact layout has no margin. */
export function usePageVocabulary(): PageVocabulary {
  const isCompact = useCompact();
  return useReaderStore((state) => (isCompact ? none : vocabularyOf(state)));
}

function vocabularyOf({ markedWordsMap: markedWords, currentPage }: ReaderState): PageVocabulary {
  const displayText = currentPage?.displayText ?? "";
  if (latest?.markedWords !== markedWords || latest.displayText !== displayText) {
    const entries = pageVocabularyEntries(markedWords, displayText);
    const vocabulary = entries.length > 0 ? { entries, numbers: vocabMarginNumbers(entries) } : none;
    latest = { markedWords, displayText, vocabulary };
  }
  return latest.vocabulary;
}

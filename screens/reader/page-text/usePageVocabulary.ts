import { useMemo } from "react";
import type { VocabularyEntry } from "#core/data/backend/records.ts";
import { pageVocabularyEntries, vocabMarginNumbers } from "#core/reader/pageVocabulary.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";

interface PageVocabulary {
  entries: VocabularyEntry[];
  numbers: ReadonlyMap<string, number>;
}

const none: PageVocabulary = { entries: [], numbers: new Map() };

/** The marked words of the page on screen, numbered as in its margin. The compact layout has no margin. */
export function usePageVocabulary(): PageVocabulary {
  const markedWords = useReaderStore((state) => state.markedWordsMap);
  const displayText = useReaderStore((state) => state.currentPage?.displayText ?? "");
  const compact = useCompact();
  return useMemo(() => {
    const entries = compact ? [] : pageVocabularyEntries(markedWords, displayText);
    return entries.length > 0 ? { entries, numbers: vocabMarginNumbers(entries) } : none;
  }, [markedWords, displayText, compact]);
}

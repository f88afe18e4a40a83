import { useMemo } from "react";
import { markedEntryOf } from "#core/data/vocabulary/wordForms.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { dueVocabForRecall, isRecallMark, recallVocabKey } from "#core/reader/recall/recallItems.ts";
import { recallRevealed, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useIsCovering } from "./useRecallSession.ts";

export type IsCovered = (word: string, rawStart: number) => boolean;

const none: readonly never[] = [];

/** Tells which words of the page recall covers: these must not be read aloud either. Undefined while it covers nothing. */
export function useCoveredText(): IsCovered | undefined {
  const isCovering = useIsCovering();
  const revealed = useRecallStore(recallRevealed);
  const { recallKinds } = useEffectivePrefs();
  const marks = useInkStore((state) => (isCovering ? state.marks : none));
  const entries = useReaderStore((state) => state.vocabularyEntries);
  const markedWords = useReaderStore((state) => state.markedWordsMap);
  return useMemo(() => {
    if (!isCovering) return undefined;
    const covers = marks.filter(({ id, kind }) => !revealed[id] && isRecallMark(kind, recallKinds));
    const due = new Set(dueVocabForRecall(entries, recallKinds).filter((entry) => !revealed[recallVocabKey(entry)]));
    return (word, rawStart) => {
      const entry = markedEntryOf(markedWords, word);
      if (entry && due.has(entry)) return true;
      return covers.some((mark) => mark.rawStart <= rawStart && rawStart < mark.rawEnd);
    };
  }, [isCovering, marks, revealed, recallKinds, entries, markedWords]);
}

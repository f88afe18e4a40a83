import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { dueVocabForRecall, recallVocabKey } from "#core/reader/recall/recallItems.ts";
import { recallRevealed, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useIsCovering } from "./useRecallSession.ts";

/** Tells which words the margin has to hide, because they are covered in the text. */
export function useRecallCoveredWord(): (entry: VocabularyEntry) => boolean {
  const isCovering = useIsCovering();
  const revealed = useRecallStore(recallRevealed);
  const { recallKinds } = useEffectivePrefs();
  return (entry) =>
    isCovering && !revealed[recallVocabKey(entry)] && dueVocabForRecall([entry], recallKinds).length > 0;
}

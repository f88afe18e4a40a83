import { type RefObject, useMemo } from "react";
import type { RecallKind } from "#core/data/backend/records/preferences.ts";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { markedEntryOf } from "#core/data/vocabulary/wordForms.ts";
import type { InkGeometry } from "#core/reader/ink/inkMarkFromStroke.ts";
import { dueVocabForRecall } from "#core/reader/recall/recallItems.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type Rect, relativeRect } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { usePageMeasure } from "../ink/usePageMeasure.ts";

/** A word to be reviewed by now, where it stands on the page. */
export interface DueWord {
  entry: VocabularyEntry;
  /** The word as the page has it. */
  token: string;
  rawStart: number;
  rects: readonly Rect[];
}

const none: readonly DueWord[] = [];

export function useDueVocabRects(
  layerRef: RefObject<HTMLElement | null>,
  page: Page | null,
  kinds: readonly RecallKind[],
  isOn: boolean,
): readonly DueWord[] {
  const entries = useReaderStore((state) => state.vocabularyEntries);
  const markedWords = useReaderStore((state) => state.markedWordsMap);
  const measure = useMemo(() => {
    const due = new Set(isOn && page ? dueVocabForRecall(entries, kinds) : []);
    if (due.size === 0) return null;
    return ({ root, origin }: InkGeometry): readonly DueWord[] =>
      Array.from(root.querySelectorAll<HTMLElement>('[data-kind="marked"]')).flatMap((element) => {
        const token = element.dataset.word ?? "";
        const entry = markedEntryOf(markedWords, token);
        // Those of the element itself leave out an initial.
        const text = document.createRange();
        text.selectNodeContents(element);
        const boxes = Array.from(text.getClientRects()).filter(({ width }) => width > 0);
        const rects = boxes.map((box) => relativeRect(box, origin));
        return entry && due.has(entry) && rects.length > 0
          ? [{ entry, token, rawStart: Number(element.dataset.rawStart), rects }]
          : [];
      });
  }, [isOn, page, entries, kinds, markedWords]);
  return usePageMeasure(layerRef, measure, none);
}

import { type RefObject, useEffect } from "react";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import {
  isRecallMark,
  markSentencesText,
  recallVocabKey,
  sentenceTextContaining,
} from "#core/reader/recall/recallItems.ts";
import { recallAnswers, recallRevealed, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { onOneLine } from "#core/text/sentences/onOneLine.ts";
import type { InkRecall } from "#design/ink/InkRecallLayer.tsx";
import { toWindow } from "../ink/inkLayerGeometry.ts";
import type { RectsByMark } from "../ink/useInkMarkRects.ts";
import { type DueWord, useDueVocabRects } from "./useDueVocabRects.ts";
import { useIsRecalling } from "./useRecallSession.ts";

/** Something of the page that recall covers. */
interface CoveredItem {
  id: string;
  text: string;
  sentence: string;
  first: Rect;
}

/** What recall lays over the page: over marks of the chosen kinds, and over words that are due. */
export function useRecallCovers(layerRef: RefObject<HTMLElement | null>, page: Page | null, rectsByMark: RectsByMark) {
  const t = useT();
  const isOn = useIsRecalling();
  const { recallKinds } = useEffectivePrefs();
  const dueWords = useDueVocabRects(layerRef, page, recallKinds, isOn);
  const checking = useRecallStore((state) => state.checking);
  const answers = useRecallStore(recallAnswers);
  const revealed = useRecallStore(recallRevealed);

  const toWindowBox = (rect: Rect) => {
    const origin = layerRef.current?.getBoundingClientRect();
    return origin && toWindow(rect, origin);
  };

  const look = ({ id, text, sentence, first }: CoveredItem) => {
    const answer = answers[id];
    const box = toWindowBox(first);
    if (!answer || !box) return;
    useRecallStore.getState().look(answer.target, answer.mine);
    void openWordCard(text, box, sentence);
  };

  const itemOfMark = (mark: InkMark): CoveredItem | null => {
    const first = rectsByMark.get(mark.id)?.[0];
    if (!isOn || !page || !first || !isRecallMark(mark.kind, recallKinds)) return null;
    return { id: mark.id, text: onOneLine(mark.exact), sentence: markSentencesText(mark, page), first };
  };
  const itemOfWord = ({ entry, token, rects: [first] }: DueWord): CoveredItem | null =>
    page && first
      ? { id: recallVocabKey(entry), text: token, sentence: sentenceTextContaining(token, page), first }
      : null;

  const stateOf = (item: CoveredItem | null): InkRecall | null => {
    if (!item) return null;
    const { first, ...answered } = item;
    const hidden = !checking && !revealed[item.id];
    const { openAnswer, toggleReveal } = useRecallStore.getState();
    return {
      hidden,
      answer: answers[item.id]?.mine ?? "",
      onReveal() {
        const anchor = toWindowBox(first);
        if (anchor) openAnswer({ ...answered, anchor });
      },
      onLook: !hidden && answers[item.id] ? () => look(item) : undefined,
      onEye: checking
        ? undefined
        : () => {
            clientLogger.info("[recall] eye", { id: item.id, show: hidden });
            toggleReveal(item.id);
          },
      labels: {
        cover: t("reader.recall.coverTitle"),
        look: t("reader.recall.lookTitle"),
        show: t("reader.recall.showWord"),
        hide: t("reader.recall.hideWord"),
      },
    };
  };

  const autoLook = useRecallStore((state) => state.autoLook);
  const lookId = useRecallStore((state) => state.lookId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a check asks for a look, at what the page shows then
  useEffect(() => {
    if (!isOn || (!autoLook && lookId === null)) return;
    const items = [...useInkStore.getState().marks.map(itemOfMark), ...dueWords.map(itemOfWord)];
    const wanted = items.find((item) => item && answers[item.id] && (autoLook || item.id === lookId));
    if (wanted) look(wanted);
    useRecallStore.getState().lookDone();
  }, [isOn, autoLook, lookId]);

  return {
    markRecall: (mark: InkMark) => stateOf(itemOfMark(mark)),
    vocab: dueWords.map((word, at) => ({
      key: `${word.entry.id}:${at}`,
      rects: word.rects,
      recall: stateOf(itemOfWord(word)),
    })),
  };
}

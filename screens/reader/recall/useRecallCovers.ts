import { type RefObject, useEffect } from "react";
import { onOneLine } from "#core/base/language/onOneLine.ts";
import { useT } from "#core/base/locale/translate.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { DisplayRange } from "#core/reader/ink/inkRange.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { isRecallMark, recallContext, recallVocabKey, sentencesAround } from "#core/reader/recall/recallItems.ts";
import { recallAnswers, recallRevealed, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { charDiff } from "#core/study/lookup/charDiff.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import type { Rect } from "#core/text/pages/pageGeometry.ts";
import { type Page, pagePassage, pageRawToDisplay } from "#core/text/pages/pages.ts";
import type { InkRecall } from "#design/ink/InkRecallLayer.tsx";
import { toWindow } from "../ink/inkLayerGeometry.ts";
import type { RectsByMark } from "../ink/useInkMarkRects.ts";
import { distanceText } from "./distanceText.ts";
import { type DueWord, useDueVocabRects } from "./useDueVocabRects.ts";
import { useIsRecalling } from "./useRecallSession.ts";

/** Something of the page that recall covers. */
interface CoveredItem {
  id: string;
  text: string;
  /** The item's place: the same word may be on the page twice. */
  range: DisplayRange;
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

  const look = ({ id, text, range, first }: CoveredItem) => {
    const answer = answers[id];
    const box = toWindowBox(first);
    if (!answer || !box || !page) return;
    useRecallStore.getState().look(answer.target, answer.mine);
    const { start, end } = sentencesAround(page, range);
    const tellAnswer = () => {
      const distance = distanceText(charDiff(answer.target, answer.mine).distance, t);
      const message = [t("reader.recall.youWrote"), answer.mine, distance].join(" · ");
      useReaderStore.getState().setToastMessage(message, "plain");
    };
    void openWordCard(text, box, pagePassage(page, start, end).trim(), tellAnswer);
  };

  const itemOfMark = (mark: InkMark): CoveredItem | null => {
    const first = rectsByMark.get(mark.id)?.[0];
    if (!isOn || !page || !first || !isRecallMark(mark.kind, recallKinds)) return null;
    const range = { start: pageRawToDisplay(page, mark.rawStart), end: pageRawToDisplay(page, mark.rawEnd) };
    return { id: mark.id, text: onOneLine(mark.exact), range, first };
  };
  const itemOfWord = ({ entry, token, rawStart, rects: [first] }: DueWord): CoveredItem | null => {
    if (!page || !first) return null;
    const start = pageRawToDisplay(page, rawStart);
    return { id: recallVocabKey(entry), text: token, range: { start, end: start + token.length }, first };
  };
  const itemsOnPage = () =>
    [...useInkStore.getState().marks.map(itemOfMark), ...dueWords.map(itemOfWord)].filter((item) => item !== null);
  const isHidden = ({ id }: CoveredItem) => !checking && !revealed[id];

  const contextOf = (shown: Page, range: DisplayRange) => {
    const others = itemsOnPage().filter(isHidden);
    return recallContext(
      shown,
      range,
      others.map((other) => other.range),
    );
  };

  const stateOf = (item: CoveredItem | null): InkRecall | null => {
    if (!item) return null;
    const { id, text, range, first } = item;
    const hidden = isHidden(item);
    const context = page && contextOf(page, range);
    const { openAnswer, toggleReveal } = useRecallStore.getState();
    return {
      hidden,
      place: context ? `${context.before}___${context.after}` : undefined,
      answer: answers[item.id]?.mine ?? "",
      onReveal() {
        const anchor = toWindowBox(first);
        if (anchor && context) openAnswer({ id, text, start: range.start, context, anchor });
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
  const lookStart = useRecallStore((state) => state.lookStart);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a check asks for a look, at what the page shows then
  useEffect(() => {
    if (!isOn || (!autoLook && lookId === null)) return;
    const wanted = itemsOnPage().find(
      ({ id, range }) => answers[id] && (autoLook || (id === lookId && range.start === lookStart)),
    );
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

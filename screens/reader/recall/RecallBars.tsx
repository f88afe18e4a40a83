import { useT } from "#core/base/locale/translate.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useEffectivePrefs } from "#core/reader/preferences/effectivePrefs.ts";
import { dueVocabForRecall, isExact, isRecallMark, recallVocabKey } from "#core/reader/recall/recallItems.ts";
import { recallAnswers, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { useInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useCompact } from "#design/foundations/sizeClass.ts";
import { RecallBar, RecallToast } from "#design/ink/RecallBar.tsx";
import { useIsRecalling, useLeaveRecall, useRecallSession } from "./useRecallSession.ts";

/** Over the page: what is left to write, then how much was written, then how much of it was right. */
export function RecallBars() {
  useRecallSession();
  return useIsRecalling() && <ShownBar />;
}

function ShownBar() {
  const t = useT();
  const compact = useCompact();
  const checking = useRecallStore((state) => state.checking);
  const isAnswering = useRecallStore((state) => state.answering !== null);
  const isWordOpen = useReaderStore((state) => state.selectedWord !== null);
  const isInk = useInteractionMode() === "ink";
  const { total, written, exact } = useRecallProgress();
  const { check, coverAgain } = useRecallStore.getState();
  const leave = useLeaveRecall();
  const place = compact ? "bottom" : "top";

  if (!checking && written > 0) {
    const text = t("reader.recall.written", { count: written });
    return (
      !isAnswering && <RecallToast text={text} checkLabel={t("reader.recall.check")} place={place} onCheck={check} />
    );
  }
  if (compact && (isWordOpen || isInk)) return null;
  const countLeft = total > 0 ? t("reader.recall.left", { count: total }) : t("reader.recall.allSeen");
  return (
    <RecallBar
      label={t(checking ? "reader.recall.check" : "reader.recall.label")}
      count={checking ? t("reader.recall.exactOf", { exact, written }) : countLeft}
      doneLabel={t(checking ? "reader.recall.coverAgain" : "reader.recall.check")}
      place={place}
      onDone={checking ? coverAgain : check}
      onClose={leave}
      closeLabel={t("reader.recall.exit")}
    />
  );
}

/** How far recall has come in the whole book. */
function useRecallProgress(): { total: number; written: number; exact: number } {
  const marks = useInkStore((state) => state.marks);
  const entries = useReaderStore((state) => state.vocabularyEntries);
  const answers = useRecallStore(recallAnswers);
  const { recallKinds } = useEffectivePrefs();
  const ids = [
    ...marks.filter(({ kind }) => isRecallMark(kind, recallKinds)).map(({ id }) => id),
    ...dueVocabForRecall(entries, recallKinds).map(recallVocabKey),
  ];
  const written = ids.flatMap((id) => answers[id] ?? []);
  return { total: ids.length, written: written.length, exact: written.filter(isExact).length };
}

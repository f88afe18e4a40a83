import { useCallback, useEffect, useState } from "react";
import { useStore } from "zustand";
import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ReviewScope } from "#core/study/review/dueWords.ts";
import { createReviewSession } from "#core/study/review/reviewSession.ts";
import { useLatest } from "#design/interaction/useLatest.ts";

export type ReviewScreenSession = ReturnType<typeof useReviewSession>;

/** The session of the screen: another scope or another number of cards begins a new round. */
export function useReviewSession({ bookId, posFilter, showAll, compact }: ReviewScope & { compact: boolean }) {
  const latestT = useLatest(useT());
  const [session] = useState(() =>
    createReviewSession(() =>
      useReaderStore.getState().setToastMessage(latestT.current("toast.reviewGradeFailed"), "error"),
    ),
  );
  const state = useStore(session.store);
  const loadEntries = useCallback(
    () => session.load({ bookId, posFilter, showAll }, compact ? 1 : 2),
    [session, bookId, posFilter, showAll, compact],
  );
  useEffect(() => void loadEntries(), [loadEntries]);
  useEffect(() => session.leave, [session]);
  return {
    ...state,
    initialLoading: state.loading && !state.hasLoadedOnce,
    loadEntries,
    updateSlot: session.updateSlot,
    submitReview: session.grade,
    switchMode: session.switchMode,
  };
}

import { useMemo } from "react";
import type { ChapterStart } from "#core/speech/cues/chapterStarts.ts";
import { chapterDurationsSec, locateBookTime, sum } from "#core/speech/playback/bookTimeline.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import type { ChapterRow } from "#core/speech/rows/audiobookRows.ts";

/** The whole book on one timeline. */
export function useBookPosition(chapters: readonly ChapterStart[], rows: readonly ChapterRow[], activeIndex: number) {
  const durations = useMemo(() => chapterDurationsSec(chapters, rows), [chapters, rows]);
  const currentTime = useAudiobookPlaybackStore((state) => Math.floor(state.currentTime));
  const bookTotalSec = sum(durations);
  const bookElapsedSec =
    activeIndex < 0 ? 0 : sum(durations.slice(0, activeIndex)) + Math.min(currentTime, durations[activeIndex] ?? 0);
  const ofBook = (seconds: number) => (bookTotalSec > 0 ? seconds / bookTotalSec : 0);

  const seekBook = (fraction: number) => {
    const { index, offset } = locateBookTime(durations, Math.min(Math.max(fraction, 0), 1) * bookTotalSec);
    const chapterId = chapters[index]?.chapterId;
    if (chapterId === undefined) return;
    const { goChapter, isPlaying } = useAudiobookPlaybackStore.getState();
    const isBaked = rows.some((row) => row.chapter_id === chapterId);
    goChapter(chapterId, isPlaying, isBaked ? offset : 0);
  };

  return {
    bookElapsedSec,
    bookTotalSec,
    synthesized: ofBook(sum(rows.map((row) => row.duration_ms / 1000))),
    position: ofBook(bookElapsedSec),
    seekBook,
  };
}

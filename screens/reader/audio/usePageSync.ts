import { useCallback, useEffect, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useActiveFixParagraph } from "#core/reader/fix/useParagraphFixStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type ChapterStart, chapterForPage } from "#core/speech/cues/chapterStarts.ts";
import type { AudioCue } from "#core/speech/cues/vttCues.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { pageByRawOffset } from "#core/text/pages/pages.ts";
import { turnWithCurl } from "../turns/turnPage.ts";

/** Turns to a chapter's first page, as soon as there are pages. */
export type GoToPageFor = (chapterId: string) => void;

/** The page tells which chapter is heard next. Gives what turns pages the other way round. */
export function usePageSync(chapters: readonly ChapterStart[]): GoToPageFor {
  const page = useReaderStore((state) => (chapters.length > 0 ? state.currentPage : null));
  const pageIndex = useReaderStore((state) => state.pageIndex);
  const layoutReady = useReaderStore((state) => state.paginationState === "ready");
  const parked = useRef<string | null>(null);

  const goToPageFor = useCallback(
    (chapterId: string) => {
      const rawStart = chapters.find((chapter) => chapter.chapterId === chapterId)?.rawStart;
      const canTurn = layoutReady && pageIndex !== null;
      parked.current = canTurn ? null : chapterId;
      const target = canTurn && rawStart !== undefined ? pageByRawOffset(pageIndex, rawStart) : null;
      clientLogger.info("[readerAudio] goToPageFor", { chapterId, rawStart: rawStart ?? null, layoutReady, target });
      if (target !== null) void useReaderStore.getState().goToPage(target);
    },
    [chapters, layoutReady, pageIndex],
  );

  useEffect(() => {
    if (!layoutReady || !page) return;
    if (parked.current !== null) {
      goToPageFor(parked.current);
      return;
    }
    const { activeChapterId: active, isPlaying: playing, goChapter } = useAudiobookPlaybackStore.getState();
    const pick = chapterForPage(chapters, page, active);
    clientLogger.info("[readerAudio] pageSync", { page: page.pageNumber, layoutReady, active, pick, playing });
    if (!playing && pick !== undefined && pick !== active) goChapter(pick, false);
  }, [page, layoutReady, chapters, goToPageFor]);

  return goToPageFor;
}

/** Keeps the page of the spoken word on the screen. */
export function useFollowPlayback(cue: AudioCue | undefined): void {
  // A paragraph that is being corrected isn't turned away from under the cursor.
  const isHeld = useActiveFixParagraph() !== null;
  const isFollowing = useAudiobookPlaybackStore(({ isPlaying, follow }) => isPlaying && follow) && !isHeld;
  const pageIndex = useReaderStore((state) => state.pageIndex);
  const shown = useReaderStore((state) => (isFollowing ? state.currentPage?.pageNumber : undefined));
  const spokenAt = cue?.rawStart ?? -1;
  useEffect(() => {
    if (!pageIndex || shown === undefined || spokenAt < 0) return;
    const spoken = pageByRawOffset(pageIndex, spokenAt);
    // The next page is turned to as the reader would; any other comes at once.
    if (spoken === shown + 1) void turnWithCurl("next");
    else if (spoken !== shown) void useReaderStore.getState().goToPage(spoken);
  }, [pageIndex, shown, spokenAt]);
}

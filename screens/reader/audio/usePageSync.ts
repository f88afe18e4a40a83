import { type RefObject, useCallback, useEffect, useRef } from "react";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { useActiveFixParagraph } from "#core/reader/fix/useParagraphFixStore.ts";
import { isBeingLaidOut } from "#core/reader/navigationActions.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type ChapterStart, chapterForPage } from "#core/speech/cues/chapterStarts.ts";
import type { AudioCue } from "#core/speech/cues/vttCues.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import { type Page, pageByRawOffset } from "#core/text/pages/pages.ts";
import { turnWithCurl } from "../turns/turnPage.ts";

/** Turns to a chapter's first page, as soon as there are pages. */
export type GoToPageFor = (chapterId: string) => Promise<void>;

/** The page that is being turned to for the voice. Any other is where the reader wants to be. */
export type VoicePage = RefObject<number | undefined>;

/** Whether another place of the book is shown than before. A new layout keeps some of the page in sight. */
export function isElsewhere(page: Page, before: Page): boolean {
  return page.rawStart >= before.rawEnd || page.rawEnd <= before.rawStart;
}

/**
 * Makes the chapter of the shown page the one that is heard next. Gives the function that turns to a chapter's page.
 */
export function usePageSync(chapters: readonly ChapterStart[], voicePage: VoicePage): GoToPageFor {
  const page = useReaderStore((state) => (chapters.length > 0 ? state.currentPage : null));
  const pageIndex = useReaderStore((state) => state.pageIndex);
  const layoutReady = useReaderStore((state) => state.paginationState === "ready");
  const parked = useRef<string | null>(null);
  const lastPage = useRef<Page | null>(null);

  const goToPageFor = useCallback(
    async (chapterId: string) => {
      const rawStart = chapters.find((chapter) => chapter.chapterId === chapterId)?.rawStart;
      const canTurn = layoutReady && pageIndex !== null;
      parked.current = canTurn ? null : chapterId;
      const target = canTurn && rawStart !== undefined ? pageByRawOffset(pageIndex, rawStart) : null;
      clientLogger.info("[readerAudio] goToPageFor", { chapterId, rawStart: rawStart ?? null, layoutReady, target });
      if (target === null) return;
      voicePage.current = target;
      await useReaderStore.getState().goToPage(target);
    },
    [chapters, layoutReady, pageIndex, voicePage],
  );

  useEffect(() => {
    if (!page) lastPage.current = null;
    if (!layoutReady || !page) return;
    if (parked.current !== null) {
      void goToPageFor(parked.current);
      return;
    }
    const { activeChapterId: active, isPlaying, isHeld, goChapter } = useAudiobookPlaybackStore.getState();
    const playing = isPlaying || isHeld;
    const isKnown = chapters.some(({ chapterId }) => chapterId === active);
    const hasTurned = !lastPage.current || isElsewhere(page, lastPage.current);
    lastPage.current = page;
    // The voice was stopped elsewhere, and waits there until the reader turns a page.
    const pick = isKnown && !hasTurned ? active : chapterForPage(chapters, page, active);
    clientLogger.info("[readerAudio] pageSync", { page: page.pageNumber, layoutReady, active, pick, playing });
    if (!playing && pick != null && pick !== active) goChapter(pick, false);
  }, [page, layoutReady, chapters, goToPageFor]);

  return goToPageFor;
}

/** Keeps the page of the spoken word on the screen, until the reader turns to another, and once they have turned back. */
export function useFollowPlayback(cue: AudioCue | undefined, voicePage: VoicePage): void {
  // A paragraph that is being corrected isn't turned away from under the cursor.
  const isFixing = useActiveFixParagraph() !== null;
  const follow = useAudiobookPlaybackStore((state) => state.follow);
  const hasStrayed = useAudiobookPlaybackStore((state) => state.hasStrayed);
  const isSpeaking = useAudiobookPlaybackStore(({ isPlaying, isHeld }) => isPlaying || isHeld);
  const isWatching = isSpeaking && (follow || hasStrayed);
  const page = useReaderStore((state) => (isWatching ? state.currentPage : null));
  const pageIndex = useReaderStore((state) => (isWatching && !isBeingLaidOut(state) ? state.pageIndex : null));
  const spoken = pageIndex && cue && cue.rawStart >= 0 ? pageByRawOffset(pageIndex, cue.rawStart) : undefined;
  const lastPage = useRef(page);
  useEffect(() => {
    const last = lastPage.current;
    lastPage.current = page;
    if (!page) return;
    const isTurned = last !== null && isElsewhere(page, last);
    const isTurnedByVoice = page.pageNumber === voicePage.current;
    const isHeard = page.pageNumber === spoken;
    if (isTurned || isHeard) voicePage.current = undefined;
    const { setFollow, stray } = useAudiobookPlaybackStore.getState();
    if (isHeard) {
      if (isTurned && !follow) setFollow(true);
    } else if (follow && isTurned && !isTurnedByVoice) {
      stray();
    } else if (follow && !isFixing && spoken !== undefined) {
      voicePage.current = spoken;
      // The next page is turned to as the reader would; any other comes at once.
      if (spoken === page.pageNumber + 1) void turnWithCurl("next");
      else void useReaderStore.getState().goToPage(spoken);
    }
  }, [page, spoken, follow, isFixing, voicePage]);
}

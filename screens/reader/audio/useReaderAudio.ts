import { useCallback, useEffect, useMemo, useRef } from "react";
import { useDesktopT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ChapterStart } from "#core/speech/cues/chapterStarts.ts";
import { type AudioCue, parseVttCues } from "#core/speech/cues/vttCues.ts";
import { findSpeech, findSpeechFrom } from "#core/speech/playback/findSpeech.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import type { ChapterRow } from "#core/speech/rows/audiobookRows.ts";
import { type Page, pageByRawOffset } from "#core/text/pages/pages.ts";
import { drawnText } from "#core/text/paragraphs/drawnText.ts";
import { sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import { useAudiobookTrack } from "./useAudiobookTrack.ts";
import { useBookPosition } from "./useBookPosition.ts";
import { type GoToPageFor, isElsewhere, useFollowPlayback, usePageSync } from "./usePageSync.ts";
import { useSpokenCue } from "./useSpokenCue.ts";
import { useWordHighlight } from "./useWordHighlight.ts";

export type ReaderAudio = ReturnType<typeof useReaderAudio>;

/** Plays the open book's audio in step with its pages. To be used once, as long as the reader is on the screen. */
export function useReaderAudio(bookId: string) {
  const t = useDesktopT();
  const { rows, chapters } = useAudiobookTrack(bookId);
  const activeChapterId = useAudiobookPlaybackStore((state) => state.activeChapterId);
  const activeIndex = chapters.findIndex(({ chapterId }) => chapterId === activeChapterId);
  const activeRow = activeIndex < 0 ? undefined : rows.find((row) => row.chapter_id === activeChapterId);
  const vtt = activeRow?.vtt ?? "";
  const cues = useMemo(() => parseVttCues(vtt), [vtt]);
  const spoken = useSpokenCue(cues);

  usePauseOnLeave();
  useWordHighlight(spoken);
  usePauseForWordCard();
  const voicePage = useRef<number | undefined>(undefined);
  const goToPageFor = usePageSync(chapters, voicePage);
  useFollowPlayback(spoken, voicePage);
  const { seekBook, ...position } = useBookPosition(chapters, rows, activeIndex);
  const { rest, ...transport } = useDockTransport(chapters, rows, spoken, goToPageFor);
  useDoubleClickToSeek(chapters, rows, rest);

  const isPlaying = useAudiobookPlaybackStore((state) => state.isPlaying);
  // The player may still hold the error of another book.
  const hasError = useAudiobookPlaybackStore(({ error, track }) => error !== null && track?.bookId === bookId);
  return {
    /** The active chapter can be heard. */
    hasAudio: activeRow !== undefined,
    /** The active chapter can't be heard, though others can. */
    ungenerated: activeIndex >= 0 && activeRow === undefined && rows.length > 0,
    isPlaying,
    error: hasError ? t("tts.player.error") : null,
    canPrev: activeIndex > 0,
    canNext: activeIndex >= 0 && activeIndex < chapters.length - 1,
    ...position,
    /** Moves the voice to a place, given as a fraction of the whole book. */
    seekBook(fraction: number) {
      seekBook(fraction);
      rest();
    },
    sentence: useSpokenSentence(spoken),
    ...transport,
    setSpeed: useAudiobookPlaybackStore((state) => state.setSpeed),
  };
}

function usePauseOnLeave(): void {
  useEffect(() => () => useAudiobookPlaybackStore.getState().pause(), []);
}

/** Pauses the voice while the card of a word is open. */
function usePauseForWordCard(): void {
  const hasCard = useReaderStore((state) => state.selectedWord !== null);
  useEffect(() => {
    const { hold, release } = useAudiobookPlaybackStore.getState();
    if (hasCard) hold();
    else release();
  }, [hasCard]);
}

/** The spoken sentence, while it is on the page. */
function useSpokenSentence(cue: AudioCue | undefined): string {
  const page = useReaderStore((state) => (cue ? state.currentPage : null));
  const sentence = page && cue && sentenceAtRawOffset(page.sentences, cue.rawStart);
  return sentence && !sentence.isChapterHeading ? drawnText(sentence).trim() : "";
}

const shownPage = () => useReaderStore.getState().currentPage;

function useDockTransport(
  chapters: readonly ChapterStart[],
  rows: readonly ChapterRow[],
  spoken: AudioCue | undefined,
  goToPageFor: GoToPageFor,
) {
  const isPlaying = useAudiobookPlaybackStore((state) => state.isPlaying);
  /** The page on which the player was stopped, or set to another place, until it is left. */
  const restsOn = useRef<Page | null>(null);
  const wasPlaying = useRef(false);
  useEffect(() => {
    restsOn.current = wasPlaying.current && !isPlaying ? shownPage() : null;
    wasPlaying.current = isPlaying;
  }, [isPlaying]);
  useEffect(
    () =>
      useReaderStore.subscribe(() => {
        const page = shownPage();
        if (page && restsOn.current && isElsewhere(page, restsOn.current)) restsOn.current = null;
      }),
    [],
  );

  const rest = useCallback(() => {
    restsOn.current = shownPage();
  }, []);

  const goNeighbour = async (step: "prev" | "next") => {
    useAudiobookPlaybackStore.getState()[step]();
    await goToPageFor(useAudiobookPlaybackStore.getState().activeChapterId ?? "");
    // The chapter's first page may begin with the end of another chapter.
    rest();
  };
  return {
    /** Pauses the voice, or goes on where it stopped; once the page was turned, it begins at the top of the page. */
    toggle() {
      const { isPlaying, activeChapterId, toggle, playFromPage, goChapter } = useAudiobookPlaybackStore.getState();
      const place = findSpeechFrom({ chapters, rows }, shownPage()?.rawStart ?? 0);
      if (restsOn.current) toggle(place?.chapterId === activeChapterId ? place.start : 0);
      else if (place && !isPlaying) goChapter(place.chapterId, true, place.start);
      else playFromPage(0);
    },
    /** Has the pages follow the voice or not. Turning this on also leads back to where the voice was stopped. */
    async setFollow(on: boolean) {
      useAudiobookPlaybackStore.getState().setFollow(on);
      const { pageIndex, goToPage } = useReaderStore.getState();
      if (!on || !restsOn.current || !spoken || !pageIndex) return;
      await goToPage(pageByRawOffset(pageIndex, spoken.rawStart));
      rest();
    },
    prevChapter: () => goNeighbour("prev"),
    nextChapter: () => goNeighbour("next"),
    rest,
  };
}

function useDoubleClickToSeek(chapters: readonly ChapterStart[], rows: readonly ChapterRow[], rest: () => void): void {
  useEffect(() => {
    const seekToWord = ({ target }: MouseEvent) => {
      const word = target instanceof Element && target.closest<HTMLElement>("[data-word]");
      const place = word && findSpeech({ chapters, rows }, Number(word.dataset.rawStart));
      if (!place) return;
      const { goChapter, isPlaying } = useAudiobookPlaybackStore.getState();
      goChapter(place.chapterId, isPlaying, place.start);
      rest();
    };
    document.addEventListener("dblclick", seekToWord);
    return () => document.removeEventListener("dblclick", seekToWord);
  }, [chapters, rows, rest]);
}

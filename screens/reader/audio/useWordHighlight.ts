import { useLayoutEffect, useRef } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { AudioCue } from "#core/speech/cues/vttCues.ts";
import { useAudiobookPlaybackStore } from "#core/speech/playback/useAudiobookPlaybackStore.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { sentenceAtRawOffset, sentenceRawEnd } from "#core/text/sentences/sentences.ts";
import { curlHost } from "../turns/PageCurl.ts";

/** The words of the page itself, and not those of its copy, which is shown while the page is turned. */
const PAGE_WORDS = '[data-testid="reader-page"] [data-word]';
const LIT_WORDS = '[data-testid="reader-page"] :is(.el-word-hi, .el-sent-hi)';

/** Lights up the spoken word and its sentence on the page. */
export function useWordHighlight(cue: AudioCue | undefined): void {
  // While nothing is spoken, the page isn't watched: most pages are turned in silence.
  const page = useReaderStore((state) => (cue ? state.currentPage : null));
  const paragraphs = useReaderStore((state) => cue && state.classifiedParagraphs);
  const markedWords = useReaderStore((state) => cue && state.markedWordsMap);
  const lastWord = useRef<HTMLElement>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with these the page gets new elements
  useLayoutEffect(() => {
    const words = document.querySelectorAll<HTMLElement>(cue ? PAGE_WORDS : LIT_WORDS);
    const word = lightUp([...words], page, cue?.rawStart ?? -1);
    const { isPlaying, follow } = useAudiobookPlaybackStore.getState();
    if (word && isPlaying && follow) keepInSight(word, lastWord.current);
    lastWord.current = word;
  }, [cue, page, paragraphs, markedWords]);
}

/**
 * Scrolls to the spoken word where a sentence is longer than the page, unless the reader has scrolled away from the
 * voice.
 */
function keepInSight(word: HTMLElement, lastWord: HTMLElement | undefined): void {
  const host = curlHost();
  if (!host || !lastWord?.isConnected) return;
  const { top, bottom } = host.getBoundingClientRect();
  const isInSight = (element: HTMLElement) => {
    const word = element.getBoundingClientRect();
    const middle = (word.top + word.bottom) / 2;
    return middle > top && middle < bottom;
  };
  if (isInSight(lastWord) && !isInSight(word)) word.scrollIntoView({ block: "start" });
}

/** Lights up the spoken word with its sentence. Gives the word's element. */
function lightUp(words: readonly HTMLElement[], page: Page | null, spokenAt: number): HTMLElement | undefined {
  const sentence = page && sentenceAtRawOffset(page.sentences, spokenAt);
  const sentenceStart = sentence?.rawStart ?? Number.POSITIVE_INFINITY;
  const sentenceEnd = sentence ? sentenceRawEnd(sentence) : 0;
  const starts = words.map(({ dataset }) => Number(dataset.rawStart));
  // The words of a heading are no elements: what stands before it must not be lit in their place.
  const spoken = starts.findLastIndex((start) => start <= spokenAt && start >= sentenceStart);
  for (const [index, { classList }] of words.entries()) {
    const start = starts[index] as number;
    classList.toggle("el-word-hi", index === spoken);
    classList.toggle("el-sent-hi", start >= sentenceStart && start < sentenceEnd);
  }
  return words[spoken];
}

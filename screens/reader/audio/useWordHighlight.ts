import { useLayoutEffect } from "react";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { AudioCue } from "#core/speech/cues/vttCues.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { sentenceAtRawOffset, sentenceRawEnd } from "#core/text/sentences/sentences.ts";

/** Not those of a page that is being turned away, which is a copy. */
const PAGE_WORDS = '[data-testid="reader-page"] [data-word]';
const LIT_WORDS = '[data-testid="reader-page"] :is(.el-word-hi, .el-sent-hi)';

/** Lights up the spoken word and its sentence on the page. */
export function useWordHighlight(cue: AudioCue | undefined): void {
  // Most pages are turned in silence.
  const page = useReaderStore((state) => (cue ? state.currentPage : null));
  const paragraphs = useReaderStore((state) => cue && state.classifiedParagraphs);
  const markedWords = useReaderStore((state) => cue && state.markedWordsMap);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with these the page gets new elements
  useLayoutEffect(() => {
    const words = document.querySelectorAll<HTMLElement>(cue ? PAGE_WORDS : LIT_WORDS);
    lightUp([...words], page, cue?.rawStart ?? -1);
  }, [cue, page, paragraphs, markedWords]);
}

function lightUp(words: readonly HTMLElement[], page: Page | null, spokenAt: number): void {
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
}

import { chapterIndexAtRawOffset } from "../cues/chapterStarts.ts";
import { cueAtOrBeforeRawOffset, parseVttCues } from "../cues/vttCues.ts";
import type { AudiobookTrack } from "./useAudiobookPlaybackStore.ts";

interface SpeechPlace {
  chapterId: string;
  /** Seconds into the chapter's file. */
  start: number;
}

type Speech = Pick<AudiobookTrack, "chapters" | "rows">;

/** Where a place of the book is heard; undefined while its chapter has no audio. */
export function findSpeech({ chapters, rows }: Speech, rawOffset: number): SpeechPlace | undefined {
  const chapterId = chapters[chapterIndexAtRawOffset(chapters, rawOffset)]?.chapterId;
  const row = rows.find((row) => row.chapter_id === chapterId);
  const cue = row && cueAtOrBeforeRawOffset(parseVttCues(row.vtt), rawOffset);
  return chapterId !== undefined && cue ? { chapterId, start: cue.start } : undefined;
}

/** Where the first word at a place of the book or after it is heard; undefined when a chapter without audio comes first. */
export function findSpeechFrom({ chapters, rows }: Speech, rawOffset: number): SpeechPlace | undefined {
  for (const { chapterId } of chapters.slice(chapterIndexAtRawOffset(chapters, rawOffset))) {
    const row = rows.find((row) => row.chapter_id === chapterId);
    if (!row) return undefined;
    const cue = parseVttCues(row.vtt).find(({ rawStart }) => rawStart >= rawOffset);
    if (cue) return { chapterId, start: cue.start };
  }
  return undefined;
}

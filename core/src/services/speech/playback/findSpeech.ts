import { chapterIndexAtRawOffset } from "../cues/chapterStarts.ts";
import { cueAtOrBeforeRawOffset, parseVttCues } from "../cues/vttCues.ts";
import type { AudiobookTrack } from "./useAudiobookPlaybackStore.ts";

/** Where a place of the book is heard; undefined while its chapter has no audio. */
export function findSpeech(
  { chapters, rows }: Pick<AudiobookTrack, "chapters" | "rows">,
  rawOffset: number,
): { chapterId: string; start: number } | undefined {
  const chapterId = chapters[chapterIndexAtRawOffset(chapters, rawOffset)]?.chapterId;
  const row = rows.find((row) => row.chapter_id === chapterId);
  const cue = row && cueAtOrBeforeRawOffset(parseVttCues(row.vtt), rawOffset);
  return chapterId !== undefined && cue ? { chapterId, start: cue.start } : undefined;
}

import type { ChapterStart } from "../cues/chapterStarts.ts";
import type { ChapterRow } from "../rows/audiobookRows.ts";

/** How long each part of a book takes. One that isn't baked yet is taken to be as long as the others on average. */
export function chapterDurationsSec(chapters: readonly ChapterStart[], rows: readonly ChapterRow[]): number[] {
  const known = new Map(rows.map((row) => [row.chapter_id, row.duration_ms / 1000]));
  const durations = chapters.map(({ chapterId }) => known.get(chapterId));
  const mean = sum(durations.filter((duration) => duration !== undefined)) / (known.size || 1);
  return durations.map((duration) => duration ?? mean);
}

/** The part that a time of the whole book falls into, and the time in that part. */
export function locateBookTime(durations: readonly number[], seconds: number): { index: number; offset: number } {
  let start = 0;
  let index = 0;
  while (index < durations.length - 1 && seconds >= start + (durations[index] as number)) {
    start += durations[index] as number;
    index += 1;
  }
  return { index, offset: Math.max(0, seconds - start) };
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0);
}

import type { TocEntry } from "#core/data/backend/records/books.ts";
import { type ResolvedTocEntry, sentenceStartOffsets, tocService } from "#core/text/chapters/tocResolution.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";

/** So many sentences get a file of their own: a pause of the bake loses no more than one. */
const PREBAKE_CHUNK_SENTENCES = 40;

/** A part of a chapter, which has one sound file. */
export interface ChapterChunk {
  /** "ch-" and its number in the whole book. */
  id: string;
  title: string;
  /** The index of its first sentence. */
  start: number;
}

type Chapter = Pick<ResolvedTocEntry, "title" | "sentenceIndex">;

export function buildPrebakeChapters(count: number, entries: readonly Chapter[], bookTitle: string): ChapterChunk[] {
  const sorted = [...entries].sort((a, b) => a.sentenceIndex - b.sentenceIndex);
  const chapters = sorted.map(({ title, sentenceIndex }, index) => ({
    title: title.trim() || `Chapter ${index + 1}`,
    start: Math.min(Math.max(sentenceIndex, 0), Math.max(count - 1, 0)),
  }));
  if (chapters[0]?.start !== 0) chapters.unshift({ title: bookTitle, start: 0 });
  const chunks: ChapterChunk[] = [];
  for (const [index, { title, start }] of chapters.entries()) {
    const end = chapters[index + 1]?.start ?? count;
    for (let first = start; first < end; first += PREBAKE_CHUNK_SENTENCES) {
      chunks.push({ id: `ch-${chunks.length}`, title, start: first });
    }
  }
  return chunks.length > 0 ? chunks : [{ id: "ch-0", title: bookTitle, start: 0 }];
}

/** Where each part of a book begins. `starts`, the places of its sentences, take long to find in a long one. */
export function chapterRawStarts(
  rawText: string,
  toc: readonly TocEntry[] | null | undefined,
  bookTitle: string,
  starts: Uint32Array = sentenceStartOffsets(rawText),
): ChapterStart[] {
  if (starts.length === 0) return [];
  return buildPrebakeChapters(starts.length, tocService(rawText, toc, starts), bookTitle).map(({ id, start }) => ({
    chapterId: id,
    rawStart: starts[start] ?? 0,
  }));
}

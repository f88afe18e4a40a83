import type { TocEntry } from "#core/data/backend/records/books.ts";
import { type ResolvedTocEntry, tocService } from "#core/text/chapters/tocResolution.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import { hasSpokenText } from "./spokenText.ts";

/** How many sentences share one sound file. A pause loses the work on one file at most. */
const PREBAKE_CHUNK_SENTENCES = 40;

/** A part of a chapter, which has one sound file. */
export interface ChapterChunk {
  /** "ch-" and the part's number in the whole book. */
  id: string;
  title: string;
  /** The index of the part's first sentence. */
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

export function startsOfChunks(chunks: readonly ChapterChunk[], starts: Uint32Array): ChapterStart[] {
  return starts.length === 0 ? [] : chunks.map(({ id, start }) => ({ chapterId: id, rawStart: starts[start] ?? 0 }));
}

/** Where the parts of a book begin that get a sound file: those of blank lines alone don't. `starts` are its sentences'. */
export function chapterRawStarts(
  rawText: string,
  toc: readonly TocEntry[] | null | undefined,
  bookTitle: string,
  starts: Uint32Array,
): ChapterStart[] {
  const chunks = buildPrebakeChapters(starts.length, tocService(rawText, toc, starts), bookTitle);
  return startsOfChunks(chunks, starts).filter(({ rawStart }, index, chapters) =>
    hasSpokenText(rawText.slice(rawStart, chapters[index + 1]?.rawStart)),
  );
}

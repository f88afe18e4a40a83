import { sentenceIndexAt } from "#core/text/chapters/tocResolution.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import type { ChapterChunk } from "./prebakeChapters.ts";
import { hasSpokenWords } from "./spokenText.ts";

/** A part of the book that its audiobook already has. */
export interface BegunPart extends ChapterStart {
  /** Where the part's last word ends, or a little before: the raw text may write the word with more characters. */
  rawEnd: number;
}

/**
 * Another version of the program may cut a book otherwise. What an audiobook has by then stays, and only the rest of the
 * book is cut anew. `chunks` come back where they fit, and where some text between the parts has never been spoken.
 */
export function continueChunks(
  chunks: readonly ChapterChunk[],
  starts: Uint32Array,
  rawText: string,
  begun: readonly BegunPart[],
): readonly ChapterChunk[] {
  const last = begun.at(-1);
  if (!last) return chunks;
  const hasWords = (from: number, to?: number) => hasSpokenWords(rawText.slice(from, to));
  const startOf = new Map(chunks.map(({ id, start }) => [id, starts[start]]));
  const next = chunks[chunks.findIndex(({ id }) => id === last.chapterId) + 1];
  const nextStart = next ? (starts[next.start] as number) : rawText.length;
  const fits = begun.every(({ chapterId, rawStart }) => startOf.get(chapterId) === rawStart);
  if (fits && last.rawEnd <= nextStart && !hasWords(last.rawEnd, nextStart)) return chunks;
  if (begun.some(({ rawStart }, index) => hasWords(begun[index - 1]?.rawEnd ?? 0, rawStart))) return chunks;

  const titleAt = (index: number) => chunks.findLast(({ start }) => start <= index)?.title ?? "";
  const kept = begun.map(({ chapterId, rawStart }) => {
    const start = sentenceIndexAt(starts, rawStart);
    return { id: chapterId, title: titleAt(start), start };
  });
  const lastSpoken = sentenceIndexAt(starts, last.rawEnd - 1);
  // A sentence that goes on beyond what was spoken of it is heard once more.
  const first = hasWords(last.rawEnd, starts[lastSpoken + 1]) ? lastSpoken : lastSpoken + 1;
  const rest = chunks.filter((_, index) => (chunks[index + 1]?.start ?? starts.length) > first);
  const count = Number(last.chapterId.slice("ch-".length)) + 1;
  return [
    ...kept,
    ...rest.map(({ title, start }, index) => ({ id: `ch-${count + index}`, title, start: Math.max(start, first) })),
  ];
}

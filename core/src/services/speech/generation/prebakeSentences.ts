import type { PrebakeSentence } from "#bridge/CorvaneBridge.ts";
import type { TocEntry } from "#core/data/backend/records/books.ts";
import { tocService } from "#core/text/chapters/tocResolution.ts";
import { splitSentences } from "#core/text/sentences/sanitizeSentence.ts";
import type { ChapterStart } from "../cues/chapterStarts.ts";
import { wordTokensWithOffsets } from "../cues/wordTokensWithOffsets.ts";
import { type BegunPart, continueChunks } from "./continueChunks.ts";
import { buildPrebakeChapters, startsOfChunks } from "./prebakeChapters.ts";
import { isSpoken } from "./spokenText.ts";

/**
 * What there is to speak of a book: the sentences and paragraphs of its pages, where their words stand, and where its
 * parts begin. `begun` are the parts that its audiobook has already.
 */
export function buildPrebakeSentences(
  rawText: string,
  toc: readonly TocEntry[] | null | undefined,
  bookTitle: string,
  begun: readonly BegunPart[] = [],
): { sentences: PrebakeSentence[]; chapters: ChapterStart[] } {
  const sentences = splitSentences(rawText);
  const starts = new Uint32Array(sentences.length);
  for (const [index, { rawText }] of sentences.entries()) {
    if (index + 1 < starts.length) starts[index + 1] = (starts[index] as number) + rawText.length;
  }
  const planned = buildPrebakeChapters(sentences.length, tocService(rawText, toc, starts), bookTitle);
  const chunks = continueChunks(planned, starts, rawText, begun);
  const spoken = chunks.flatMap(({ id, title, start }, chunk) => {
    let paragraph = 0;
    return sentences.slice(start, chunks[chunk + 1]?.start).flatMap((sentence, offset): PrebakeSentence[] => {
      const { displayText, displayToRaw, endsParagraph } = sentence;
      const paragraphId = `${id}-p${paragraph}`;
      if (endsParagraph) paragraph += 1;
      if (!isSpoken(displayText)) return [];
      const index = start + offset;
      const words = wordTokensWithOffsets(displayText);
      return [
        {
          id: `${id}-s${index}`,
          text: displayText.trim(),
          chapterId: id,
          chapterTitle: title,
          paragraphId,
          words: words.map((word) => word.text),
          wordRawOffsets: words.map((word) => (starts[index] as number) + (displayToRaw[word.displayStart] ?? 0)),
        },
      ];
    });
  });
  const kept = new Map(chunks === planned ? [] : begun.map((part) => [part.chapterId, part]));
  const chapters = startsOfChunks(chunks, starts).map(({ chapterId, rawStart }) => ({
    chapterId,
    rawStart: kept.get(chapterId)?.rawStart ?? rawStart,
  }));
  return { sentences: spoken, chapters };
}

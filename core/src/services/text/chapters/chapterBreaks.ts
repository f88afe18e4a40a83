import { type ChapterSources, sentenceStartOffsets, tocService, withStoredChanges } from "./tocResolution.ts";

/** Stored chapters closer than this many sentences, as in a printed table of contents, get one break together. */
const MIN_CHAPTER_GAP = 5;
/** Some tell what the chapter is about. */
const LIST_ITEM_MAX_CHARS = 200;

/** Tells of each sentence, asked in text order with its raw end, whether a chapter begins in it. */
export type ChapterBreakTest = (sentenceIdx: number, rawEnd: number) => boolean;

export function chapterBreakTest(rawContent: string, sources: ChapterSources): ChapterBreakTest {
  const { stored, manual } = withStoredChanges(sources);
  const storedReached = offsetsReached(
    withoutListItems(rawContent, storedOffsets(rawContent, stored)),
    rawContent.length,
  );
  const manualReached = offsetsReached(
    manual.map(({ rawStart }) => rawStart),
    rawContent.length,
  );
  let lastStoredBreak = 0;
  return (sentenceIdx, rawEnd) => {
    const isStored = storedReached(rawEnd) && sentenceIdx - lastStoredBreak >= MIN_CHAPTER_GAP;
    const isManual = manualReached(rawEnd);
    if (isStored) lastStoredBreak = sentenceIdx;
    return sentenceIdx > 0 && (isStored || isManual);
  };
}

function storedOffsets(rawContent: string, stored: ChapterSources["stored"]): number[] {
  const offsets = stored.flatMap(({ charOffset }) => charOffset ?? []);
  if (offsets.length === stored.length) return offsets;
  const starts = sentenceStartOffsets(rawContent);
  return tocService(rawContent, stored, starts).map(({ sentenceIndex }) => starts[sentenceIndex] ?? 0);
}

/** Old books end with a list of their chapters, which are found there once more. Only the first of them begins a page. */
function withoutListItems(rawContent: string, offsets: readonly number[]): number[] {
  const ascending = [...offsets].sort((a, b) => a - b);
  const isItem = ascending.map((offset, at) => {
    const text = rawContent.slice(offset, ascending[at + 1]).trim();
    return text.length <= LIST_ITEM_MAX_CHARS && /^[^\n]*(?:\n[^\n]+){0,2}$/.test(text);
  });
  return ascending.filter((_, at) => !isItem[at] || !isItem[at - 1]);
}

/** Whether any offset lies between the last end asked for and this one. */
function offsetsReached(offsets: readonly number[], rawLength: number): (rawEnd: number) => boolean {
  const ascending = offsets.map((offset) => Math.min(offset, rawLength - 1)).sort((a, b) => a - b);
  let next = 0;
  return (rawEnd) => {
    const before = next;
    while (next < ascending.length && (ascending[next] ?? 0) < rawEnd) next += 1;
    return next > before;
  };
}

import { CJK } from "#core/base/language/cjk.ts";
import { type ChapterSources, sentenceStartOffsets, tocService, withStoredChanges } from "./tocResolution.ts";

/** Stored chapters closer than this many sentences, as in a printed table of contents, get one break together. */
const MIN_CHAPTER_GAP = 5;
/** An entry of a printed list has at most so many letters, also where it tells what the chapter is about. */
const LIST_ITEM_MAX_CHARS = 200;
/** Fewer titles without text between them are no list: a part of the book and its first chapter stand above the same text. */
const SHORTEST_LIST = 3;
/** About a page, in letters, of which a Chinese character takes two. A shorter chapter would leave its page half empty. */
const SHORTEST_CHAPTERS = 1500;
const SHORTEST_BOOK = 4000;
const SHORT_SECTION = 350;
const MOST_SHORT_SHARE = 0.15;
/** The chapters of a novel have at least so many letters on average. */
const CHAPTERS_OF_NOVEL = 3000;
const WIDE = new RegExp(`[${CJK}가-힣]`, "g");
const SAMPLE_CHARS = 1000;

/** Tells of each sentence, asked in text order with its raw end, whether a chapter begins in it. */
export type ChapterBreakTest = (sentenceIdx: number, rawEnd: number) => boolean;

export function chapterBreakTest(rawContent: string, sources: ChapterSources): ChapterBreakTest {
  const { stored, manual } = withStoredChanges(sources);
  const work = findWork(stored, rawContent.length);
  const offsets = withoutListItems(rawContent, storedOffsets(rawContent, withoutSections(rawContent, stored, work)));
  const storedReached = offsetsReached(
    rawContent.length < SHORTEST_BOOK || areMostlyLong(offsets, work) ? offsets : [],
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

interface Work {
  start: number;
  end: number;
}

/** Around the work itself lie dedications, thanks and a word about the author, which tell nothing of its chapters. */
function findWork(stored: ChapterSources["stored"], rawLength: number): Work {
  const top = stored.reduce((highest, { level }) => Math.min(highest, level), Number.POSITIVE_INFINITY);
  const starts = startsOf(stored.filter(({ level }) => level === top));
  const isLong = (start: number, at: number) => (starts[at + 1] ?? rawLength) - start >= SHORTEST_CHAPTERS;
  return { start: starts.find(isLong) ?? 0, end: starts[starts.findLastIndex(isLong) + 1] ?? rawLength };
}

const startsOf = (chapters: ChapterSources["stored"]): number[] =>
  chapters.flatMap(({ charOffset }) => charOffset ?? []).sort((a, b) => a - b);

function lengthsWithin({ start, end }: Work, starts: readonly number[]): number[] {
  const inWork = starts.filter((offset) => offset >= start && offset < end);
  return inWork.map((offset, at) => (inWork[at + 1] ?? end) - offset);
}

/** The chapters down to the level at which they are still long enough for a page of their own. */
function withoutSections(rawContent: string, stored: ChapterSources["stored"], work: Work): ChapterSources["stored"] {
  if (rawContent.length < SHORTEST_BOOK) return stored;
  const middle = Math.floor(rawContent.length / 2);
  const sample = rawContent.slice(middle, middle + SAMPLE_CHARS);
  const shortest = SHORTEST_CHAPTERS / (1 + (sample.match(WIDE)?.length ?? 0) / SAMPLE_CHARS);
  const levels = [...new Set(stored.map(({ level }) => level))].sort((a, b) => b - a);
  const downTo = levels.map((lowest) => stored.filter(({ level }) => level <= lowest));
  return (
    downTo.find(
      (chapters, at) =>
        chapters.length * shortest <= rawContent.length &&
        (at === levels.length - 1 ||
          shareOfShort(lengthsWithin(work, startsOf(chapters)), shortest) <= MOST_SHORT_SHARE),
    ) ?? []
  );
}

/** How many of the chapters would leave a page half empty. A part of the book may end with its heading. */
function shareOfShort(lengths: readonly number[], shortest: number): number {
  const withText = lengths.filter((length) => length > LIST_ITEM_MAX_CHARS);
  return withText.filter((length) => length < shortest).length / Math.max(1, withText.length);
}

/** Where many sections are a few lines, the long ones among them make no chapters of these. In a novel one may be a motto. */
function areMostlyLong(offsets: readonly number[], work: Work): boolean {
  const lengths = lengthsWithin(work, offsets);
  const short = lengths.filter((length, at) => length < SHORT_SECTION && at < lengths.length - 1);
  const most = lengths.length * MOST_SHORT_SHARE;
  return short.length <= (lengths.length * CHAPTERS_OF_NOVEL <= work.end - work.start ? Math.max(1, most) : most);
}

/**
 * Old books begin or end with a list of their chapters, which are found there once more. Only the first of them begins a
 * page, and so does only the first of the headings above a chapter.
 */
function withoutListItems(rawContent: string, offsets: readonly number[]): number[] {
  let itemsBefore = 0;
  return [...offsets]
    .sort((a, b) => a - b)
    .filter((offset, at, ascending) => {
      const isFirst = itemsBefore === 0;
      const text = rawContent.slice(offset, ascending[at + 1]).trim();
      const isItem = text.length <= LIST_ITEM_MAX_CHARS && /^[^\n]*(?:\n[^\n]+){0,2}$/.test(text);
      const isAfterList = !isItem && itemsBefore >= SHORTEST_LIST;
      itemsBefore = isItem ? itemsBefore + 1 : 0;
      return isFirst || isAfterList;
    });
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

import type { EnrichedSentence } from "../sentences/sentences.ts";

const FIRST_GUESS_CHARS = 2000;

/** Tells what fits on a page, for one layout. */
export interface PageProbe {
  /** To be called with all sentences before they are measured, in order. */
  prepare(sentences: readonly EnrichedSentence[]): Promise<void>;
  /** How many of the sentences fit on one page. `isContinued`: the first one goes on with the paragraph before it. */
  countFitting(sentences: readonly EnrichedSentence[], isContinued: boolean): number | Promise<number>;
  /** To be called at the end. */
  remove(): void;
}

/**
 * Splits a text into pages, each given out as soon as it is full. Sentences stay whole: one that is taller than a page
 * gets a page of its own. A chapter heading begins a new page.
 */
export async function* paginate<Sentence extends EnrichedSentence>(
  portions: AsyncIterable<Sentence[]> | Iterable<Sentence[]>,
  probe: PageProbe,
): AsyncGenerator<Sentence[]> {
  /** Sentences that are on no page yet, from `start` on. */
  let waiting: Sentence[] = [];
  let start = 0;
  let previousParagraph: number | undefined;
  let guessedChars = FIRST_GUESS_CHARS;

  const takePage = async (isEndOfText: boolean): Promise<Sentence[] | undefined> => {
    const isContinued = waiting[start]?.paragraphIdx === previousParagraph;
    const end = await findPageEnd(waiting, start, { isContinued, isEndOfText, guessedChars, probe });
    if (end === undefined) return undefined;
    const page = waiting.slice(start, end);
    start = end;
    previousParagraph = page.at(-1)?.paragraphIdx;
    guessedChars = Math.max(guessedChars * 0.9, textLength(page) * 1.1);
    return page;
  };

  for await (const portion of portions) {
    waiting = waiting.slice(start).concat(portion);
    start = 0;
    await probe.prepare(waiting);
    for (let page = await takePage(false); page; page = await takePage(false)) yield page;
  }
  while (start < waiting.length) yield (await takePage(true)) as Sentence[];
}

interface PageSearch {
  isContinued: boolean;
  isEndOfText: boolean;
  guessedChars: number;
  probe: PageProbe;
}

/** Undefined when it takes more text to tell where the page ends. */
async function findPageEnd(
  sentences: readonly EnrichedSentence[],
  start: number,
  { isContinued, isEndOfText, guessedChars, probe }: PageSearch,
): Promise<number | undefined> {
  for (let chars = guessedChars; ; chars *= 2) {
    const { end, isClosed } = candidateEnd(sentences, start, chars);
    const candidates = sentences.slice(start, end);
    const fitting = candidates.length === 0 ? 0 : await probe.countFitting(candidates, isContinued);
    if (fitting < candidates.length) {
      // What shows nothing takes no room and can't be a page.
      let taken = Math.max(fitting, 1 + candidates.findIndex(isShown));
      while (taken < candidates.length && !isShown(candidates[taken] as EnrichedSentence)) taken += 1;
      const isLastKnown = start + taken === sentences.length;
      return isLastKnown && !isEndOfText ? undefined : start + taken;
    }
    if (isClosed) return end;
    if (end === sentences.length) return isEndOfText ? end : undefined;
  }
}

/** Where enough text for a page has been gathered, or where the page is closed by a chapter heading. */
function candidateEnd(
  sentences: readonly EnrichedSentence[],
  start: number,
  enoughChars: number,
): { end: number; isClosed: boolean } {
  let chars = 0;
  let hasText = false;
  for (let end = start; end < sentences.length; end += 1) {
    const sentence = sentences[end] as EnrichedSentence;
    if (hasText && sentence.isChapterHeading) return { end, isClosed: true };
    const isNewParagraph = sentence.paragraphIdx !== sentences[end - 1]?.paragraphIdx;
    if (chars > enoughChars * (isNewParagraph ? 1 : 2) && isShown(sentence)) return { end, isClosed: false };
    chars += sentence.displayText.length;
    hasText ||= isShown(sentence);
  }
  return { end: sentences.length, isClosed: false };
}

function isShown({ displayText }: EnrichedSentence): boolean {
  return displayText.trim() !== "";
}

function textLength(sentences: readonly EnrichedSentence[]): number {
  return sentences.reduce((length, sentence) => length + sentence.displayText.length, 0);
}

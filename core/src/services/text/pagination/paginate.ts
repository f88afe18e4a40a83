import { isHeadingParagraph } from "../paragraphs/classifiedParagraphs.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";

const FIRST_GUESS_CHARS = 1500;
/** "Part One", "Chapter 1", "The Road" */
const MOST_HEADINGS_TOGETHER = 3;
/** A speaker's name before his words: "HAMLET:", "Lady Ann."; not "Ann was late." */
const SPEAKER = /^\p{Lu}(?:[\p{L} ]{1,24}:|(?:\p{L}| (?!\p{Ll})){1,24}\.)$/u;
/** "THE KING" above a letter of his: a title that no table of contents lists. */
const TITLE_IN_CAPITALS = /^(?=.*\p{Lu}{2})[^\p{Ll}\p{Lo}]{2,59}[^\p{Ll}\p{Lo}.,!?"”»]$/u;

/** Tells what fits on a page, for one layout. */
export interface PageProbe {
  /** So much text is best handed over in one list, if it is more than a page. */
  readonly charsAtOnce: number;
  /** Has to be called with all sentences in order, before they are measured. */
  prepare(sentences: readonly EnrichedSentence[]): Promise<void>;
  /**
   * How many of the sentences from `start` on fit on one page. To be asked for page after page of the same list.
   * `isContinued`: the page goes on with the paragraph before it.
   */
  countFitting(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): number | Promise<number>;
  /** Has to be called at the end. */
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
  /** Sentences that are on no page yet. */
  let waiting: Sentence[] = [];
  let previousParagraph: number | undefined;
  let pageChars = FIRST_GUESS_CHARS;

  async function* takePages(isEndOfText: boolean): AsyncGenerator<Sentence[]> {
    let start = 0;
    for (let chars = 0; start < waiting.length; ) {
      chars = Math.max(chars, pageChars, probe.charsAtOnce);
      const stretch = nextStretch(waiting, start, chars);
      const isWhole = stretch.isClosed || (isEndOfText && start + stretch.sentences.length === waiting.length);
      let taken = 0;
      for await (const page of pagesOf(stretch.sentences, isWhole, previousParagraph, probe)) {
        taken += page.length;
        previousParagraph = page.at(-1)?.paragraphIdx;
        pageChars = Math.max(pageChars * 0.98, textLength(page) * 1.1);
        yield page;
      }
      const isAllKnown = start + stretch.sentences.length === waiting.length;
      start += taken;
      if (isAllKnown) break;
      // A page that is longer than expected takes more text to tell its end.
      chars = taken === 0 ? chars * 2 : 0;
    }
    waiting = waiting.slice(start);
  }

  for await (const portion of portions) {
    waiting = waiting.concat(portion);
    await probe.prepare(waiting);
    yield* takePages(false);
  }
  yield* takePages(true);
}

/** The pages that a stretch of text fills; the last one, which may have room for more, only if the stretch is whole. */
async function* pagesOf<Sentence extends EnrichedSentence>(
  sentences: Sentence[],
  isWhole: boolean,
  previousParagraph: number | undefined,
  probe: PageProbe,
): AsyncGenerator<Sentence[]> {
  let paragraphBefore = previousParagraph;
  for (let start = 0; start < sentences.length; ) {
    const isContinued = sentences[start]?.paragraphIdx === paragraphBefore;
    let end = start + (await probe.countFitting(sentences, start, isContinued));
    if (end < sentences.length) {
      // What shows nothing takes no room and can't be a page.
      const firstShown = sentences.findIndex((sentence, at) => at >= start && isShown(sentence));
      end = Math.max(end, firstShown + 1);
      while (end < sentences.length && !isShown(sentences[end] as Sentence)) end += 1;
      end = beforeLastHeading(sentences, start, end);
    }
    if (end === sentences.length && !isWhole) return;
    yield sentences.slice(start, end);
    paragraphBefore = sentences[end - 1]?.paragraphIdx;
    start = end;
  }
}

/** What leads on to a text goes to its page: headings, unless they have the page to themselves or are a long list. */
function beforeLastHeading(sentences: readonly EnrichedSentence[], start: number, pageEnd: number): number {
  let end = pageEnd;
  for (let headings = 0; headings <= MOST_HEADINGS_TOGETHER; headings += 1) {
    const last = sentences.slice(start, end).findLast(isShown);
    const next = sentences[end];
    if (!last) return end;
    const first = sentences.findIndex(({ paragraphIdx }, at) => at >= start && paragraphIdx === last.paragraphIdx);
    const paragraph = sentences.slice(first, end);
    const text = paragraph.map(({ displayText }) => displayText).join("");
    const leadsOn =
      last.paragraphIdx === next?.paragraphIdx
        ? SPEAKER.test(text.trim())
        : TITLE_IN_CAPITALS.test(text.trim()) || isHeadingParagraph(paragraph, text);
    if (!leadsOn || !sentences.slice(start, first).some(isShown)) return end;
    end = first;
  }
  return pageEnd;
}

/** The text up to where enough of it has been gathered, or where a chapter heading closes the page. */
function nextStretch<Sentence extends EnrichedSentence>(
  sentences: readonly Sentence[],
  start: number,
  enoughChars: number,
): { sentences: Sentence[]; isClosed: boolean } {
  let chars = 0;
  let hasText = false;
  for (let end = start; end < sentences.length; end += 1) {
    const sentence = sentences[end] as Sentence;
    if (hasText && sentence.isChapterHeading) return { sentences: sentences.slice(start, end), isClosed: true };
    const isNewParagraph = sentence.paragraphIdx !== sentences[end - 1]?.paragraphIdx;
    if (chars > enoughChars * (isNewParagraph ? 1 : 2) && isShown(sentence)) {
      return { sentences: sentences.slice(start, end), isClosed: false };
    }
    chars += sentence.displayText.length;
    hasText ||= isShown(sentence);
  }
  return { sentences: sentences.slice(start), isClosed: false };
}

function isShown({ displayText }: EnrichedSentence): boolean {
  return displayText.trim() !== "";
}

function textLength(sentences: readonly EnrichedSentence[]): number {
  return sentences.reduce((length, sentence) => length + sentence.displayText.length, 0);
}

import { authorsText, withAuthorsMarks, withoutFillers } from "../sentences/authorsMarks.ts";
import {
  displayToRawOffset,
  firstIndexWhere,
  rawToDisplayOffset,
  type SentenceRecord,
  sentenceAtDisplayOffset,
  sentenceAtRawOffset,
  sentenceDisplayEnd,
  sentenceRawEnd,
} from "../sentences/sentences.ts";

export interface Page {
  /** The number of the page, counted from 1. */
  pageNumber: number;
  sentences: SentenceRecord[];
  rawStart: number;
  rawEnd: number;
  displayStart: number;
  displayEnd: number;
  displayText: string;
  layoutFontSize: number;
}

export interface PageBoundary {
  pageNumber: number;
  firstSentenceIdx: number;
  rawStart: number;
}

export interface PageIndex {
  /** The pages in ascending order, numbered without gaps. */
  pages: PageBoundary[];
}

/** What a pagination depends on besides the text. Sizes in pixels. */
export interface LayoutKey {
  fontSize: number;
  pageWidth: number;
  pageHeight: number;
  /** The chosen font, or an empty text for the book's own. */
  fontFamily: string;
}

/** Stored once per text beside its sentences. */
export interface SentenceMeta {
  contentHash: string;
  totalPages: number;
  layoutKey: LayoutKey;
  sanitizerVersion: number;
  paginationVersion: number;
}

/** Raise the first with the rules of `sanitizeSentence`, the second with those of sentences and pages. */
export const SANITIZER_VERSION = 5;
export const PAGINATION_VERSION = 36;

export function isCurrentPaginationCache(meta: SentenceMeta): boolean {
  return meta.sanitizerVersion === SANITIZER_VERSION && meta.paginationVersion === PAGINATION_VERSION;
}

export function sameLayoutKey(a: LayoutKey | null | undefined, b: LayoutKey): boolean {
  return (Object.keys(b) as (keyof LayoutKey)[]).every((field) => a?.[field] === b[field]);
}

export function buildPage(pageNumber: number, sentences: SentenceRecord[], layoutFontSize: number): Page {
  const first = sentences[0];
  const last = sentences.at(-1);
  if (!first || !last) throw new Error(`buildPage: empty sentence list for page ${pageNumber}`);
  return {
    pageNumber,
    sentences,
    rawStart: first.rawStart,
    rawEnd: sentenceRawEnd(last),
    displayStart: first.displayStart,
    displayEnd: sentenceDisplayEnd(last),
    displayText: sentences.map((sentence) => sentence.displayText).join(""),
    layoutFontSize,
  };
}

/** The raw offset of a display offset counted within the page. */
export function pageDisplayToRaw(page: Page, pageDisplayOffset: number): number {
  if (pageDisplayOffset <= 0) return page.rawStart;
  if (pageDisplayOffset >= page.displayText.length) return page.rawEnd;
  const displayOffset = page.displayStart + pageDisplayOffset;
  const sentence = sentenceAtDisplayOffset(page.sentences, displayOffset);
  return sentence ? displayToRawOffset(sentence, displayOffset - sentence.displayStart) : page.rawEnd;
}

/** The display offset within the page of a raw offset, clamped to the page. */
export function pageRawToDisplay(page: Page, rawOffset: number): number {
  if (rawOffset <= page.rawStart) return 0;
  const sentence = sentenceAtRawOffset(page.sentences, rawOffset);
  if (!sentence) return page.displayText.length;
  return Math.max(0, rawToDisplayOffset(sentence, rawOffset)) + sentence.displayStart - page.displayStart;
}

export function pageByRawOffset(index: PageIndex, rawOffset: number): number {
  return lastPageStartingBy(index, rawOffset, (page) => page.rawStart);
}

export function pageBySentenceIdx(index: PageIndex, sentenceIdx: number): number {
  return lastPageStartingBy(index, sentenceIdx, (page) => page.firstSentenceIdx);
}

function lastPageStartingBy({ pages }: PageIndex, value: number, startOf: (page: PageBoundary) => number): number {
  if (value <= 0) return 1;
  return Math.max(
    1,
    firstIndexWhere(pages.length, (at) => startOf(pages[at] as PageBoundary) > value),
  );
}

/** The page a note or a marked word is on in the current layout; without a raw offset that can be placed, the page it was stored with. */
export function notePageOf<P>(
  note: { rawStart?: number | null; page: P },
  sentences: readonly SentenceRecord[],
): number | P {
  if (note.rawStart === null || note.rawStart === undefined) return note.page;
  return sentenceAtRawOffset(sentences, note.rawStart)?.pageNumber ?? note.page;
}

/** What the page shows between two display offsets, with a line feed between paragraphs, which `displayText` doesn't have. */
export function pagePassage(page: Page | null, start = 0, end = Number.POSITIVE_INFINITY): string {
  let before = 0;
  const parts = markedParagraphs(page).map((text) => {
    const part = text.slice(Math.max(0, start - before), Math.max(0, end - before));
    before += text.length;
    return withoutFillers(part);
  });
  return parts.filter(Boolean).join("\n");
}

/** What a selected text is looked for in: its own sentence or, when its place isn't known, all paragraphs of the page. */
export function textsAround(page: Page | null, rawStart?: number): string[] {
  const sentence = page && rawStart !== undefined && sentenceAtRawOffset(page.sentences, rawStart);
  return sentence ? [authorsText(sentence)] : pageParagraphTexts(page);
}

export function pageParagraphTexts(page: Page | null): string[] {
  return markedParagraphs(page).map(withoutFillers);
}

/** The page's paragraphs with the author's own marks, each as long as its display text. */
function markedParagraphs(page: Page | null): string[] {
  const texts: string[] = [];
  let paragraphIdx: number | undefined;
  for (const sentence of page?.sentences ?? []) {
    const text = withAuthorsMarks(sentence);
    if (sentence.paragraphIdx === paragraphIdx) texts[texts.length - 1] += text;
    else texts.push(text);
    paragraphIdx = sentence.paragraphIdx;
  }
  return texts;
}

/**
 * The sentences of a book, and the two ways to count its characters:
 * a raw offset counts UTF-16 units of the book's `rawContent`, and is what gets stored;
 * a display offset counts UTF-16 units of all `displayText`s joined, and is what the page shows.
 */

export interface EnrichedSentence {
  /** The sentence as it stands in `rawContent`, trailing blanks and line breaks included. */
  rawText: string;
  /** What the page shows; may be empty. */
  displayText: string;
  paragraphIdx: number;
  rawStart: number;
  displayStart: number;
  /**
   * For each unit of `displayText` the unit of `rawText` it came from; never decreases.
   * Sentences may share the array behind it, so it is not to be written to.
   */
  displayToRaw: ArrayLike<number>;
  /** Whether a page break goes before it. */
  isChapterHeading: boolean;
}

export interface SentenceRecord extends EnrichedSentence {
  contentHash: string;
  sentenceIdx: number;
  /** The number of its page, counted from 1. */
  pageNumber: number;
}

/** The index of the first of `length` ascending items for which `holds` is true, or `length`. */
export function firstIndexWhere(length: number, holds: (index: number) => boolean): number {
  let low = 0;
  let high = length;
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (holds(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}

export function sentenceRawEnd(sentence: EnrichedSentence): number {
  return sentence.rawStart + sentence.rawText.length;
}

export function sentenceDisplayEnd(sentence: EnrichedSentence): number {
  return sentence.displayStart + sentence.displayText.length;
}

/** The raw offset of a display index counted within the sentence. */
export function displayToRawOffset(sentence: EnrichedSentence, displayIndex: number): number {
  if (displayIndex <= 0) return sentence.rawStart;
  return sentence.rawStart + (sentence.displayToRaw[displayIndex] ?? sentence.rawText.length);
}

/** The display index within the sentence for a raw offset of the book, or -1 when it lies elsewhere. */
export function rawToDisplayOffset(sentence: EnrichedSentence, rawOffset: number): number {
  if (rawOffset < sentence.rawStart || rawOffset >= sentenceRawEnd(sentence)) return -1;
  const { displayText, displayToRaw } = sentence;
  const wanted = rawOffset - sentence.rawStart;
  return firstIndexWhere(displayText.length, (index) => (displayToRaw[index] ?? Number.POSITIVE_INFINITY) >= wanted);
}

export function sentencesInRawRange<S extends EnrichedSentence>(
  sentences: readonly S[],
  rawStart: number,
  rawEnd: number,
): S[] {
  if (rawEnd <= rawStart) return [];
  const first = firstIndexWhere(sentences.length, (index) => sentenceRawEnd(sentences[index] as S) > rawStart);
  const after = firstIndexWhere(sentences.length, (index) => (sentences[index] as S).rawStart >= rawEnd);
  return sentences.slice(first, after);
}

/** `sentences` are in order from the first page on. */
export function sentencesOfPage(sentences: readonly SentenceRecord[], pageNumber: number): SentenceRecord[] {
  const firstFrom = (page: number) =>
    firstIndexWhere(sentences.length, (at) => (sentences[at] as SentenceRecord).pageNumber >= page);
  return sentences.slice(firstFrom(pageNumber), firstFrom(pageNumber + 1));
}

/** The places of the first sentences that show a text. */
export function sentencesWith(sentences: readonly EnrichedSentence[], shown: string, limit: number): number[] {
  const found: number[] = [];
  for (const [at, { displayText }] of sentences.entries()) {
    if (found.length === limit) break;
    if (displayText.includes(shown)) found.push(at);
  }
  return found;
}

export function sentenceAtRawOffset<S extends EnrichedSentence>(sentences: readonly S[], rawOffset: number): S | null {
  return sentencesInRawRange(sentences, rawOffset, rawOffset + 1)[0] ?? null;
}

/** A sentence that shows nothing is never found. */
export function sentenceAtDisplayOffset<S extends EnrichedSentence>(
  sentences: readonly S[],
  displayOffset: number,
): S | null {
  const index = firstIndexWhere(sentences.length, (at) => sentenceDisplayEnd(sentences[at] as S) > displayOffset);
  const sentence = sentences[index];
  return sentence && sentence.displayStart <= displayOffset ? sentence : null;
}

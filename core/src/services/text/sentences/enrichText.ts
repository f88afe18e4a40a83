import { chapterBreakTest } from "../chapters/chapterBreaks.ts";
import type { ChapterSources } from "../chapters/tocResolution.ts";
import { isHeading, looksLikeTitle } from "./headings.ts";
import { type SanitizedSentence, splitSentences } from "./sanitizeSentence.ts";
import type { EnrichedSentence } from "./sentences.ts";

/** The first portion is small, so that the first pages can be laid out at once; later ones grow. */
const FIRST_PORTION_CHARS = 16_000;
const MAX_PORTION_CHARS = 128_000;

/** Turns a book's text into sentences, portion by portion; the result doesn't depend on the portions. */
export function* enrichText(
  rawContent: string,
  chapters: ChapterSources,
  firstPortionChars = FIRST_PORTION_CHARS,
): Generator<EnrichedSentence[]> {
  const beginsChapter = chapterBreakTest(rawContent, chapters);
  let sentenceIdx = 0;
  let paragraphIdx = 0;
  let rawStart = 0;
  let displayStart = 0;
  let startsLine = true;
  /** Whether the last text shown belongs to a heading. */
  let followsHeading = false;

  const enrich = (sentence: SanitizedSentence): EnrichedSentence => {
    const { rawText, displayText, displayToRaw } = sentence;
    const isListed = beginsChapter(sentenceIdx, rawStart + rawText.length);
    const isNamed = startsLine && isHeading(displayText);
    // In a printed table of contents they follow one another, and would each get a page.
    const isChapterHeading = isListed || (sentenceIdx > 0 && isNamed && !followsHeading);
    if (displayText.trim() !== "")
      followsHeading = startsLine ? isNamed : followsHeading && looksLikeTitle(displayText);
    const enriched = { rawText, displayText, paragraphIdx, rawStart, displayStart, displayToRaw, isChapterHeading };
    sentenceIdx += 1;
    rawStart += rawText.length;
    displayStart += displayText.length;
    startsLine = rawText.endsWith("\n");
    // Two line feeds end a paragraph. Each ends a sentence, so a pair always lies at a sentence's end.
    if (startsLine && rawContent.charAt(rawStart) !== "\n" && rawContent.charAt(rawStart - 2) === "\n") {
      paragraphIdx += 1;
    }
    return enriched;
  };

  let portionChars = firstPortionChars;
  while (rawStart < rawContent.length) {
    const portion = rawContent.slice(rawStart, portionEnd(rawContent, rawStart + portionChars));
    yield splitSentences(portion).map(enrich);
    portionChars = Math.min(portionChars * 2, MAX_PORTION_CHARS);
  }
}

/**
 * Where a text may be cut without changing its sentences: after a line feed, when what follows shows something other
 * than a line feed, so that no paragraph break is cut in two.
 */
function portionEnd(rawContent: string, from: number): number {
  const cut = /\n(?=[^\n&\u00AD\u200B-\u200D\uFEFF])/g;
  cut.lastIndex = from - 1;
  const found = cut.exec(rawContent);
  return found ? found.index + 1 : rawContent.length;
}

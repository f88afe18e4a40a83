/*
 * Picks from a run of sentences the stretch of text to lay out and describes how its first lines
 * begin. Headings are gathered until other text comes, the next heading ends the stretch, and
 * `measuredTexts` makes strings of the sentences between. Only when headings come first is the
 * block drawn on, through `drawBeginning`.
 */
import { type ClassifiedParagraph, classifyParagraphs } from "../paragraphs/classifiedParagraphs.ts";
import { drawnTexts } from "../paragraphs/drawnText.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { drawBeginning } from "./drawBeginning.ts";
import { measuredText } from "./measuredText.ts";
import type { PageMetrics, PlainText } from "./measurementMessages.ts";
import { paragraphLook } from "./paragraphLook.ts";

interface FoundText extends PlainText {
  /** Its sentences. */
  start: number;
  /**
   * Exclusive: the index of the heading that stops the text, or the number of all sentences.
   */
  end: number;
}

/**
 * What a worker can lay out of a chapter, or of the rest of one: the text below its headings, up to a heading in its midst.
 * `block` is empty and has the styles of the page.
 */
export function findPlainText(
  sentences: readonly EnrichedSentence[],
  isContinued: boolean,
  { indent, lineHeight }: PageMetrics,
  block: HTMLElement,
): FoundText | undefined {
  const startOf = ({ paragraphIdx }: ClassifiedParagraph) =>
    sentences.findIndex((sentence) => sentence.paragraphIdx === paragraphIdx);
  const headings: ClassifiedParagraph[] = [];
  let text: ClassifiedParagraph | undefined;
  let end = sentences.length;
  for (const paragraph of classifyParagraphs(sentences)) {
    if (paragraph.type !== "heading") {
      text ??= paragraph;
    } else if (!text) {
      headings.push(paragraph);
    } else {
      end = startOf(paragraph);
      break;
    }
  }
  // Headings alone, or no sentences at all, leave nothing to lay out.
  if (!text) return undefined;
  const start = startOf(text);
  const paragraphs = measuredTexts(sentences.slice(start, end));
  if (headings.length === 0) {
    const beginning = { height: 0, indents: isContinued ? [] : [indent], initialHeight: 0 };
    return { start, end, paragraphs, beginning };
  }

  const { initialLength } = paragraphLook(text, isContinued);
  const [opening = "", ...following] = paragraphs[0] ?? [];
  // The initial is cut from the first sentence only, so one that reaches beyond it can't be
  // handled here.
  if (initialLength > opening.length) return undefined;
  // `drawBeginning` draws the initial and gives the indents beside it; left in the text, it would
  // be measured twice.
  paragraphs[0] = [opening.slice(initialLength), ...following];
  return {
    start,
    end,
    paragraphs,
    beginning: drawBeginning(block, headings, text, initialLength, lineHeight),
  };
}

/** The sentences of each paragraph. */
export function measuredTexts(sentences: readonly EnrichedSentence[]): string[][] {
  const paragraphs: EnrichedSentence[][] = [];
  for (const [at, sentence] of sentences.entries()) {
    // Before the first sentence there is none to compare with, so it opens the first paragraph.
    if (sentence.paragraphIdx !== sentences[at - 1]?.paragraphIdx) paragraphs.push([]);
    paragraphs.at(-1)?.push(sentence);
  }
  return paragraphs.map((paragraph) => drawnTexts(paragraph).map(measuredText));
}

import { isHeading } from "../text/enrichText.ts";
import type { Page } from "../text/pages.ts";
import type { SentenceRecord } from "../text/sentences.ts";
import type { PosHighlight } from "./readerState.ts";

const BOOK_TITLE_MAX_CHARS = 60;

export type ParagraphType = "heading" | "pos-loading" | "pos-active" | "normal";

/** A paragraph as the page draws it. */
export interface ClassifiedParagraph {
  type: ParagraphType;
  display: string;
  /** Where it begins in the page's display text. */
  pageDisplayStart: number;
  prevIsHeading: boolean;
  /** Counted over the whole book. */
  paragraphIdx: number;
}

export function buildPageParagraphs(page: Page, highlight: PosHighlight | null): ClassifiedParagraph[] {
  return buildClassifiedParagraphsFromSentences(
    page.sentences,
    highlight?.paragraphIndex ?? null,
    highlight?.tokens.length ?? 0,
  );
}

/** One paragraph per run of sentences with the same paragraph index; those that show nothing are left out. */
export function buildClassifiedParagraphsFromSentences(
  sentences: readonly Pick<SentenceRecord, "paragraphIdx" | "displayText">[],
  highlightIndex: number | null = null,
  highlightTokens = 0,
): ClassifiedParagraph[] {
  const paragraphs: ClassifiedParagraph[] = [];
  let pageDisplayStart = 0;
  for (let first = 0; first < sentences.length; ) {
    const paragraphIdx = sentences[first]?.paragraphIdx ?? 0;
    let display = "";
    let next = first;
    for (; sentences[next]?.paragraphIdx === paragraphIdx; next += 1) display += sentences[next]?.displayText;
    if (display.trim() !== "") {
      const isHighlighted = paragraphs.length === highlightIndex;
      paragraphs.push({
        type: classifyParagraph(display, paragraphIdx === 0, isHighlighted, highlightTokens),
        display,
        pageDisplayStart,
        prevIsHeading: paragraphs.at(-1)?.type === "heading",
        paragraphIdx,
      });
    }
    pageDisplayStart += display.length;
    first = next;
  }
  return paragraphs;
}

function classifyParagraph(
  text: string,
  isFirstOfBook: boolean,
  isHighlighted: boolean,
  highlightTokens: number,
): ParagraphType {
  if ((isFirstOfBook && looksLikeBookTitle(text)) || isHeading(text)) return "heading";
  if (!isHighlighted) return "normal";
  return highlightTokens === 0 ? "pos-loading" : "pos-active";
}

function looksLikeBookTitle(text: string): boolean {
  const title = text.trim();
  return title.length > 0 && title.length <= BOOK_TITLE_MAX_CHARS && !/[.!?。！]$/.test(title);
}

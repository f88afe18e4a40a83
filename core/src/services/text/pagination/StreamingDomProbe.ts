import {
  buildClassifiedParagraphsFromSentences,
  type ClassifiedParagraph,
} from "../paragraphs/classifiedParagraphs.ts";
import { drawnText } from "../paragraphs/drawnText.ts";
import { dropCapLength } from "../paragraphs/dropCapLength.ts";
import { isCjkLanguage } from "../paragraphs/wordTokens.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { limitCjkFamilies } from "./cjkFamilies.ts";
import { fontLoader } from "./fontLoader.ts";
import { measuredText } from "./measuredText.ts";
import type { PageMetrics } from "./measurementMessages.ts";
import type { PageProbe } from "./paginate.ts";

/** Layout counts in these parts of a pixel. */
const PARTS_PER_PX = 64;
/** On the page each word is an element, whose width is rounded up to such a part; here a line is drawn in one piece. */
const ROUNDING_OF_WORDS_PX = 1;
/** A face that has not come by then is shown when it comes; the pages are laid out in the next one of the stack. */
const FONT_PATIENCE_MS = 3000;

interface DrawnParagraph extends ClassifiedParagraph {
  isContinued: boolean;
  element: HTMLElement;
}

/**
 * Finds out how much text fits on the reader's page by drawing it there, unseen: the same stylesheet, faces and line
 * breaks make the same page, in any language. It goes without the elements of single words, which change no line;
 * with them a long book takes several times as long.
 */
export class StreamingDomProbe implements PageProbe {
  readonly #text = document.createElement("div");
  readonly #height: number;
  readonly #lineHeight: number;
  readonly #font: string;
  readonly #loadFonts: ReturnType<typeof fontLoader>;
  /** One for all: each range there is gets told of every change of the document. */
  readonly #range = document.createRange();
  #drawn: DrawnParagraph[] = [];

  /**
   * `pageElement` is the visible page, as high as its frame whatever text is on it. Beside it lies the measuring page of
   * the reader's screen, which has the same styles but may be ahead of it in font size.
   */
  constructor(pageElement: HTMLElement) {
    const host = pageElement.parentElement?.querySelector<HTMLElement>("[data-reader-probe]");
    if (!host) throw new Error("[paginationCacheLoader] probe DOM not mounted");
    const { width, height } = contentSize(pageElement);
    this.#height = height;
    const text = this.#text;
    text.className = "reader-probe-content";
    // Contained, so that drawing in it leaves the layout of everything else alone.
    text.style.cssText = `position: absolute; contain: strict; width: ${width}px; height: 0;`;
    host.append(text);
    const style = getComputedStyle(text);
    if (!isCjkLanguage(host.lang)) text.style.maxWidth = `${Number.parseFloat(style.width) - ROUNDING_OF_WORDS_PX}px`;
    this.#lineHeight = Math.floor(Number.parseFloat(style.lineHeight) * PARTS_PER_PX) / PARTS_PER_PX;
    this.#font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
    // Ideographs are as wide in the other families.
    this.#loadFonts = fontLoader(document.fonts, limitCjkFamilies(this.#font, 1));
  }

  /** What it takes to lay out plain paragraphs elsewhere. */
  metrics(): PageMetrics {
    const paragraph = drawParagraph({ type: "normal", display: "", drawn: "" } as DrawnParagraph);
    this.#text.append(paragraph);
    const style = getComputedStyle(paragraph);
    const { textIndent, marginBottom } = style;
    const keepsLineBreaks = style.getPropertyValue("white-space-collapse") === "preserve-breaks";
    paragraph.remove();
    return {
      language: (this.#text.closest("[lang]") as HTMLElement).lang,
      font: this.#font,
      maxWidth: Number.parseFloat(getComputedStyle(this.#text).width),
      availableHeight: this.#height,
      lineHeight: this.#lineHeight,
      indent: Number.parseFloat(textIndent),
      paragraphSpacing: Number.parseFloat(marginBottom),
      keepsLineBreaks,
    };
  }

  remove(): void {
    this.#text.remove();
  }

  async prepare(sentences: readonly EnrichedSentence[]): Promise<void> {
    const loading = this.#loadFonts(sentences.map((sentence) => measuredText(drawnText(sentence)))).catch(() => {
      // The page has to do without that file too.
    });
    await Promise.race([loading, new Promise((resolve) => setTimeout(resolve, FONT_PATIENCE_MS))]);
  }

  countFitting(sentences: readonly EnrichedSentence[], isContinued: boolean): number {
    this.#draw(buildClassifiedParagraphsFromSentences(sentences), isContinued);
    if (this.#drawn[0]?.element.getBoundingClientRect().height === 0) {
      throw new Error("[streamingProbe] the page is not shown");
    }
    const limit = this.#text.getBoundingClientRect().top + this.#height + 1 / PARTS_PER_PX;
    const paragraph = this.#drawn.find(({ element }) => element.getBoundingClientRect().bottom > limit);
    if (!paragraph) return sentences.length;

    const first = sentences.findIndex((sentence) => sentence.paragraphIdx === paragraph.paragraphIdx);
    if (paragraph.type === "heading") return first;
    let fitting = first;
    let end = 0;
    for (const { displayText } of sentences.slice(first)) {
      const start = end;
      end += displayText.length;
      if (this.#bottomOf(paragraph, start, end) > limit) break;
      fitting += 1;
    }
    // Cut short, a paragraph may pass for a heading, which is taller.
    const [kept] = buildClassifiedParagraphsFromSentences(sentences.slice(first, fitting));
    return kept?.type === "heading" ? first : fitting;
  }

  /** Whole paragraphs that were drawn beyond the page before stay, so that their lines needn't be broken again. */
  #draw(paragraphs: readonly ClassifiedParagraph[], isContinued: boolean): void {
    const before = new Map(this.#drawn.map((paragraph) => [paragraph.paragraphIdx, paragraph]));
    this.#drawn = paragraphs.map((paragraph, at) => {
      const next = { ...paragraph, isContinued: isContinued && at === 0 };
      const old = before.get(paragraph.paragraphIdx);
      if (!old || !looksAlike(old, next)) return { ...next, element: drawParagraph(next) };
      before.delete(paragraph.paragraphIdx);
      return { ...next, element: old.element };
    });
    for (const { element } of before.values()) element.remove();
    let following: HTMLElement | null = null;
    for (const { element } of this.#drawn.toReversed()) {
      if (!element.isConnected) this.#text.insertBefore(element, following);
      following = element;
    }
  }

  /** The bottom of the last line that part of a paragraph's text reaches, with an initial beside it. */
  #bottomOf({ element, display }: DrawnParagraph, start: number, end: number): number {
    const { top } = element.getBoundingClientRect();
    const initial = element.querySelector(".el-drop-cap");
    const initialBottom = initial?.getBoundingClientRect().bottom ?? top;
    const text = element.lastChild as Text;
    const before = display.length - text.length;
    const range = this.#range;
    range.setStart(text, Math.max(0, start - before));
    range.setEnd(text, Math.max(0, display.slice(0, end).trimEnd().length - before));
    const lastLine = [...range.getClientRects()].at(-1);
    if (!lastLine) return initialBottom;
    const lineIndex = Math.floor((lastLine.top + lastLine.height / 2 - top) / this.#lineHeight);
    return Math.max(initialBottom, top + (lineIndex + 1) * this.#lineHeight);
  }
}

function looksAlike(a: DrawnParagraph, b: Omit<DrawnParagraph, "element">): boolean {
  return (
    a.drawn === b.drawn && a.type === b.type && a.prevIsHeading === b.prevIsHeading && a.isContinued === b.isContinued
  );
}

/** As the page's own component draws it, in `screens/reader/page-text/`. */
function drawParagraph(paragraph: Omit<DrawnParagraph, "element">): HTMLElement {
  const { type, display, drawn, prevIsHeading, isContinued } = paragraph;
  const element = document.createElement(type === "heading" ? "h2" : "p");
  element.className = type === "heading" ? "el-chapter-head" : "el-para";
  element.dir = "auto";
  let initialLength = 0;
  if (type !== "heading" && prevIsHeading) {
    initialLength = dropCapLength(display);
    const initial = document.createElement("span");
    initial.className = "el-drop-cap";
    initial.textContent = drawn.slice(0, initialLength);
    if (initialLength > 0) element.append(initial);
  } else if (type !== "heading" && !isContinued) {
    element.dataset.indent = "";
  }
  element.append(measuredText(drawn).slice(initialLength));
  return element;
}

/** In fractions of pixels, and whatever transition the page is in. */
function contentSize(element: HTMLElement): { width: number; height: number } {
  const style = getComputedStyle(element);
  const sum = (...properties: string[]) =>
    properties.reduce((total, property) => total + (Number.parseFloat(style.getPropertyValue(property)) || 0), 0);
  const width = sum("width");
  const height = sum("height");
  if (style.boxSizing !== "border-box") return { width, height };
  return {
    width: width - sum("padding-left", "padding-right", "border-left-width", "border-right-width"),
    height: height - sum("padding-top", "padding-bottom", "border-top-width", "border-bottom-width"),
  };
}

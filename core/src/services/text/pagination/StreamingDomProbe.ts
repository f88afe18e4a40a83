import {
  buildClassifiedParagraphsFromSentences,
  type ClassifiedParagraph,
} from "../paragraphs/classifiedParagraphs.ts";
import { drawnText } from "../paragraphs/drawnText.ts";
import { isCjkLanguage } from "../paragraphs/wordTokens.ts";
import { type EnrichedSentence, firstIndexWhere } from "../sentences/sentences.ts";
import { drawParagraph } from "./drawParagraph.ts";
import { measuredText } from "./measuredText.ts";
import type { PageMetrics } from "./measurementMessages.ts";
import { type LoadPageFonts, pageFontLoader } from "./pageFontLoader.ts";
import type { PageProbe } from "./paginate.ts";

/** Layout counts in these parts of a pixel. */
const PARTS_PER_PX = 64;
/** How much wider a line may be on the page, where each word is an element whose width is rounded up. */
const ROUNDING_OF_WORDS_PX = 1;

/** One drawing should hold up the window no longer than this. */
const DRAWING_MS = 6;
/** The rest of a paragraph is drawn anew for each page that it goes on to, so there should be little of it. */
const LONG_PARAGRAPH_CHARS = 5000;

interface DrawnParagraph extends ClassifiedParagraph {
  /** Its sentences. */
  first: number;
  end: number;
  /** Tells where the next paragraph is. */
  inText: HTMLElement;
  /** Another one when a page has ended within the paragraph: the rest has other lines then. */
  element: HTMLElement;
}

/**
 * Finds out how much text fits on the reader's page by drawing it there, unseen: the same stylesheet, faces and line
 * breaks make the same page, in any language. Many pages are drawn in one go. It goes without the elements of single
 * words, which change no line; with them a long book takes several times as long.
 */
export class StreamingDomProbe implements PageProbe {
  readonly #text = document.createElement("div");
  readonly #blocks: HTMLElement[] = [this.#text];
  /** Holds the rest of a paragraph: among the others, all of them would have to be laid out again. */
  readonly #rest: HTMLElement;
  readonly #height: number;
  readonly #lineHeight: number;
  readonly #font: string;
  readonly #loadFonts: LoadPageFonts;
  /** One for all: each range there is gets told of every change of the document. */
  readonly #range = document.createRange();
  #sentences: readonly EnrichedSentence[] = [];
  #drawn: DrawnParagraph[] = [];
  #charsAtOnce = 0;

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
    this.#rest = this.addBlock();
    this.#lineHeight = Math.floor(Number.parseFloat(style.lineHeight) * PARTS_PER_PX) / PARTS_PER_PX;
    this.#font = `${style.fontStyle} ${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
    this.#loadFonts = pageFontLoader(text);
  }

  get textAreaHeight(): number {
    return this.#height;
  }

  /** What it takes to lay out plain paragraphs elsewhere. */
  metrics(): PageMetrics {
    const styleOf = (drawn: string) => {
      const paragraph = drawParagraph({ type: "normal", display: drawn, drawn } as ClassifiedParagraph, false);
      this.#text.append(paragraph);
      const { textIndent, marginBottom } = getComputedStyle(paragraph);
      paragraph.remove();
      return { indent: Number.parseFloat(textIndent), spacing: Number.parseFloat(marginBottom) };
    };
    const { indent, spacing } = styleOf("");
    const { fontSize, width } = getComputedStyle(this.#text);
    return {
      language: (this.#text.closest("[lang]") as HTMLElement).lang,
      font: this.#font,
      fontSize: Number.parseFloat(fontSize),
      maxWidth: Number.parseFloat(width),
      availableHeight: this.#height,
      lineHeight: this.#lineHeight,
      indent,
      paragraphSpacing: spacing,
      verseSpacing: styleOf("a\nb").spacing,
    };
  }

  /** An empty one to draw in, as wide as the page and with its styles. */
  addBlock(): HTMLElement {
    const block = this.#text.cloneNode() as HTMLElement;
    this.#text.after(block);
    this.#blocks.push(block);
    return block;
  }

  remove(): void {
    for (const block of this.#blocks) block.remove();
  }

  get charsAtOnce(): number {
    return this.#charsAtOnce;
  }

  async prepare(sentences: readonly EnrichedSentence[]): Promise<void> {
    await this.#loadFonts(sentences.map((sentence) => measuredText(drawnText(sentence))));
  }

  countFitting(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): number {
    if (sentences !== this.#sentences || !this.#turnTo(start)) this.#draw(sentences, start, isContinued);
    const drawn = this.#drawn;
    if (!drawn[0]) return sentences.length - start;
    const limit = topOf(drawn[0]) + this.#height + 1 / PARTS_PER_PX;
    const paragraph = drawn[firstIndexWhere(drawn.length, (at) => bottomOf(drawn[at] as DrawnParagraph) > limit)];
    if (!paragraph) return sentences.length - start;

    const { first, type } = paragraph;
    if (type === "heading") return first - start;
    const fitting = firstIndexWhere(
      paragraph.end - first,
      (at) => this.#bottomOfSentence(paragraph, first + at) > limit,
    );
    // Cut short, a paragraph may pass for a heading, which is taller.
    const [kept] = buildClassifiedParagraphsFromSentences(sentences.slice(first, first + fitting));
    return first - start + (kept?.type === "heading" ? 0 : fitting);
  }

  /** What the last list held beyond its last page stays, so that its lines needn't be broken again. */
  #draw(sentences: readonly EnrichedSentence[], start: number, isContinued: boolean): void {
    const startedAt = performance.now();
    const before = new Map(this.#drawn.map((paragraph) => [paragraph.paragraphIdx, paragraph]));
    let first = start;
    let newChars = 0;
    this.#sentences = sentences;
    this.#drawn = buildClassifiedParagraphsFromSentences(sentences.slice(start)).map((paragraph, at) => {
      const isOf = (index: number) => sentences[index]?.paragraphIdx === paragraph.paragraphIdx;
      while (!isOf(first)) first += 1;
      let end = first;
      while (isOf(end)) end += 1;
      const old = before.get(paragraph.paragraphIdx);
      const isKept = old && looksAlike(old, paragraph);
      const element = isKept ? old.inText : drawParagraph(paragraph, isContinued && at === 0);
      if (!isKept) newChars += paragraph.display.length;
      const drawn = { ...paragraph, first, end, inText: element, element };
      first = end;
      return drawn;
    });
    this.#show(this.#drawn.map(({ element }) => element));
    if (this.#drawn[0]?.element.getBoundingClientRect().height === 0) {
      throw new Error("[streamingProbe] the page is not shown");
    }
    const chars = this.#drawn.reduce((sum, { display }) => sum + display.length, 0);
    const hasLongParagraph = this.#drawn.some(({ display }) => display.length > LONG_PARAGRAPH_CHARS);
    const speed = newChars / Math.max(0.1, performance.now() - startedAt);
    this.#charsAtOnce = hasLongParagraph ? 0 : Math.min(chars * 2, speed * DRAWING_MS);
  }

  #show(elements: readonly HTMLElement[]): void {
    const shown = new Set<Element>(elements);
    for (const element of Array.from(this.#text.children)) if (!shown.has(element)) element.remove();
    let next: HTMLElement | null = null;
    for (const element of elements.toReversed()) {
      if (!element.isConnected) this.#text.insertBefore(element, next);
      next = element;
    }
  }

  /** Makes a page begin with a sentence. False when that changes more than the first paragraph. */
  #turnTo(start: number): boolean {
    this.#drawn = this.#drawn.filter(({ end }) => end > start);
    const [paragraph] = this.#drawn;
    if (!paragraph || (start <= paragraph.first && !paragraph.prevIsHeading)) return true;
    const first = Math.max(start, paragraph.first);
    const [rest] = buildClassifiedParagraphsFromSentences(this.#sentences.slice(first, paragraph.end));
    if (rest?.type !== paragraph.type) return false;
    const element = drawParagraph(rest, first > paragraph.first);
    this.#rest.replaceChildren(element);
    this.#drawn[0] = { ...paragraph, ...rest, first, element };
    return true;
  }

  /** The bottom of the line on which a sentence ends, with an initial beside it. */
  #bottomOfSentence(paragraph: DrawnParagraph, index: number): number {
    const { element, display, first } = paragraph;
    const { top } = element.getBoundingClientRect();
    const initial = paragraph.prevIsHeading ? element.querySelector(".el-drop-cap") : null;
    const initialBottom = initial?.getBoundingClientRect().bottom ?? top;
    const text = element.lastChild as Text;
    const upToEnd = this.#sentences
      .slice(first, index + 1)
      .reduce((sum, { displayText }) => sum + displayText.length, 0);
    const end = display.slice(0, upToEnd).trimEnd().length - (display.length - text.length);
    const range = this.#range;
    range.setStart(text, Math.max(0, end - 1));
    range.setEnd(text, Math.max(0, end));
    const lastLine = [...range.getClientRects()].at(-1);
    if (!lastLine) return initialBottom + shiftOf(paragraph);
    const lineIndex = Math.floor((lastLine.top + lastLine.height / 2 - top) / this.#lineHeight);
    return Math.max(initialBottom, top + (lineIndex + 1) * this.#lineHeight) + shiftOf(paragraph);
  }
}

/** Whether a drawn paragraph can stand for another one. When a page has ended within it, the new one is shorter. */
function looksAlike({ inText, element, ...old }: DrawnParagraph, next: ClassifiedParagraph): boolean {
  return (
    inText === element && old.drawn === next.drawn && old.type === next.type && old.prevIsHeading === next.prevIsHeading
  );
}

/** How far a paragraph is drawn from where it belongs among the others. */
function shiftOf({ inText, element }: DrawnParagraph): number {
  if (inText === element) return 0;
  return inText.getBoundingClientRect().bottom - element.getBoundingClientRect().bottom;
}

const topOf = (paragraph: DrawnParagraph) => paragraph.element.getBoundingClientRect().top + shiftOf(paragraph);
const bottomOf = ({ inText }: DrawnParagraph) => inText.getBoundingClientRect().bottom;

/** The size of the page's content in fractions of pixels, whatever transition the page is in. */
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

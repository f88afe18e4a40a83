import { vi } from "vitest";

export const LETTER_PX = 10;
const LINE_PX = 20;
/** Three lines stand beside an initial. */
const INITIAL_PX = 50;
const INITIAL_LETTERS = 3;

const STYLES = `
  .reader-probe-content { font: 400 10px / ${LINE_PX}px Book; }
  .el-para, .el-chapter-head { margin-top: 0px; margin-bottom: 0px; }
  .el-para[data-indent] { text-indent: 20px; }
  .el-para[data-lines] { margin-top: 10px; margin-bottom: 10px; padding-left: 40px; text-indent: -20px; }
  .el-chapter-head { margin-bottom: ${LINE_PX}px; }`;

/**
 * The reader's page, with the measuring page beside it. What is drawn there has its place, which nothing has without a
 * browser: each letter is as wide as the others, and a line may end after any of them.
 */
export function drawLetterPage(width: number, height: number, language: string): HTMLElement {
  vi.stubGlobal("document", Object.assign(document, { fonts: [] }));
  document.body.innerHTML = `<style>${STYLES}</style><div lang="${language}">
    <div class="reader-page" style="box-sizing: border-box; width: ${width + 30}px; height: ${height + 7}px;
      padding-left: 30px; padding-bottom: 7px"></div>
    <div data-reader-probe="" lang="${language}"></div></div>`;
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function (this: Element) {
    const paragraph = this.closest("p, h2") as HTMLElement;
    const height = this === paragraph ? heightOf(paragraph) : INITIAL_PX;
    return new DOMRect(0, topOf(paragraph), lineLetters(paragraph) * LETTER_PX, height);
  });
  /** One for each line. */
  function rectsOf(this: Range): DOMRect[] {
    const paragraph = this.startContainer.parentElement as HTMLElement;
    const letters = placesOf(paragraph)
      .slice(this.startOffset, this.endOffset)
      .filter(({ isHidden }) => !isHidden);
    return Array.from(
      Map.groupBy(letters, ({ line }) => line),
      ([line, { 0: first, length }]) => {
        return new DOMRect((first?.x ?? 0) * LETTER_PX, topOf(paragraph) + line * LINE_PX, length * LETTER_PX, LINE_PX);
      },
    );
  }
  vi.spyOn(Range.prototype, "getClientRects").mockImplementation(rectsOf as never);
  vi.spyOn(Range.prototype, "getBoundingClientRect").mockImplementation(function (this: Range) {
    const rects = rectsOf.call(this);
    const [left, right] = [Math.min(...rects.map((rect) => rect.left)), Math.max(...rects.map((rect) => rect.right))];
    return new DOMRect(left, rects[0]?.top, right - left, rects.length * LINE_PX);
  });
  return document.querySelector(".reader-page") as HTMLElement;
}

function lineLetters(paragraph: HTMLElement): number {
  const { width, maxWidth } = (paragraph.style.width ? paragraph : (paragraph.parentElement as HTMLElement)).style;
  if (width === "max-content") return Number.POSITIVE_INFINITY;
  return Math.floor(Math.min(Number.parseFloat(width), Number.parseFloat(maxWidth) || 1000) / LETTER_PX);
}

interface ParagraphStyle {
  padding: number;
  indent: number;
  above: number;
  below: number;
}

/** To ask for them takes longer than all the rest. */
const styles = new Map<string, ParagraphStyle>();

function styleOf(paragraph: HTMLElement): ParagraphStyle {
  const kind = [paragraph.className, ...paragraph.getAttributeNames()].join(" ");
  let style = styles.get(kind);
  if (!style) {
    const { paddingLeft, textIndent, marginTop, marginBottom } = getComputedStyle(paragraph);
    const [padding, indent, above, below] = [paddingLeft, textIndent, marginTop, marginBottom].map(
      (length) => Number.parseFloat(length) || 0,
    );
    style = { padding, indent, above, below } as ParagraphStyle;
    styles.set(kind, style);
  }
  return style;
}

/** Each block is drawn by itself. */
function topOf(paragraph: HTMLElement): number {
  const above = paragraph.previousElementSibling as HTMLElement | null;
  const block = paragraph.parentElement as HTMLElement;
  if (!above) return Array.from(block.parentElement?.children ?? []).indexOf(block) * 1000;
  return topOf(above) + heightOf(above) + Math.max(styleOf(above).below, styleOf(paragraph).above);
}

function heightOf(paragraph: HTMLElement): number {
  const lines = (placesOf(paragraph).at(-1)?.line ?? 0) + 1;
  return Math.max(lines * LINE_PX, paragraph.querySelector(".el-drop-cap") ? INITIAL_PX : 0);
}

interface LetterPlace {
  line: number;
  x: number;
  isHidden: boolean;
}

/** A paragraph is asked about again and again, and never changes. */
const known = new WeakMap<HTMLElement, LetterPlace[]>();

/** Of the letters behind the initial. */
function placesOf(paragraph: HTMLElement): LetterPlace[] {
  const places = known.get(paragraph) ?? placeLetters(paragraph, lineLetters(paragraph));
  known.set(paragraph, places);
  return places;
}

function placeLetters(paragraph: HTMLElement, most: number): LetterPlace[] {
  const { padding, indent } = styleOf(paragraph);
  const hasInitial = paragraph.querySelector(".el-drop-cap") !== null;
  const startOf = (line: number, isFirst: boolean) =>
    hasInitial && line * LINE_PX < INITIAL_PX ? INITIAL_LETTERS : (padding + (isFirst ? indent : 0)) / LETTER_PX;
  let line = 0;
  let x = startOf(0, true);
  return Array.from((paragraph.lastChild as Text).data, (letter, at) => {
    const isBlank = letter.trim() === "";
    if (x >= most && !isBlank && at > 0) {
      line += 1;
      x = startOf(line, false);
    }
    // A blank at the end of a line takes no room.
    const place = { line, x, isHidden: isBlank && x >= most };
    if (letter !== "\u200C") x += 1;
    if (letter === "\n") {
      line += 1;
      x = startOf(line, true);
    }
    return place;
  });
}

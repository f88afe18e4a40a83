import { findInsets, type Inset, type InsetBreak, isWord, type LearnedInset, ROUNDING_PX, SQUARE } from "./insets.ts";
import { joinSentences } from "./layOutParagraph.ts";

/** Longer ones are passages in another language, and seldom met twice. */
const LONGEST_INSET = 60;
/** So many are drawn in one go; then the window gets its turn. */
const INSETS_AT_ONCE = 40;

const CLOSING_MARK = /[\p{Pe}\p{Pf}]/u;
/** Letters beside which the room of marks may depend on what else is on the line. */
const FOREIGN_LETTER = /(?![\p{scx=Han}\p{scx=Kana}])\p{L}/u;
const OTHER_MARKS = `「『（《〈【〔［｛([${SQUARE}`;

/** Some fonts keep each of these at another distance from the mark after it, unless they are told not to. */
const KANA = "あ、え。か、く。す、と。も、ら。り、ん。ア、フ。レ、ー。";

/**
 * Gives a function that learns what insets further paragraphs have, or nothing where characters don't stand in squares.
 * `block` is empty and has the styles of the page.
 */
export function insetLearner(
  block: HTMLElement,
): (paragraphs: readonly (readonly string[])[]) => Promise<LearnedInset[] | undefined> {
  const known = new Set<string>();
  return async (paragraphs) => {
    if (known.size === 0 && !hasSquares(block)) return undefined;
    const unknown: string[] = [];
    for (const paragraph of paragraphs) {
      for (const { inset, words } of findInsets(joinSentences(paragraph).text)) {
        if (isWord(inset, words) || known.has(inset) || inset.length > LONGEST_INSET) continue;
        known.add(inset);
        unknown.push(inset);
      }
    }
    const learned: LearnedInset[] = [];
    for (let at = 0; at < unknown.length; at += INSETS_AT_ONCE) {
      if (at > 0) await scheduler.postTask(() => {});
      learned.push(...drawInsets(block, unknown.slice(at, at + INSETS_AT_ONCE)));
    }
    return learned;
  };
}

function hasSquares(block: HTMLElement): boolean {
  const { width } = placeOf(drawLine(block, KANA), 0, KANA.length);
  block.replaceChildren();
  return Math.abs(width - KANA.length * fontSizeOf(block)) <= ROUNDING_PX;
}

const fontSizeOf = (block: HTMLElement) => Number.parseFloat(getComputedStyle(block).fontSize);

function drawLine(block: HTMLElement, text: string, width = "max-content"): Text {
  const line = document.createElement("p");
  line.className = "el-para";
  line.style.cssText = `width: ${width}; overflow-wrap: normal;`;
  line.append(text);
  block.append(line);
  return line.firstChild as Text;
}

function drawInsets(block: HTMLElement, insets: readonly string[]): LearnedInset[] {
  const em = fontSizeOf(block);
  const draw = (text: string, width?: string) => drawLine(block, text, width);
  const drawn = insets.map((inset) => ({
    whole: draw(inset),
    broken: draw(inset, "0"),
    elsewhere: FOREIGN_LETTER.test(inset) ? [draw(`${OTHER_MARKS}${inset}、`), draw(inset.slice(0, -1).trimEnd())] : [],
  }));
  const learned = drawn.map((lines): LearnedInset => [lines.whole.data, measureInset(lines, em)]);
  block.replaceChildren();

  // A closing bracket may go without half its room where that makes it fit.
  const brackets = learned.flatMap(([inset, { breaks }]) =>
    breaks
      .filter(({ at }) => CLOSING_MARK.test(inset[at - 1] as string))
      .map((end) => ({ end, line: draw(inset, `${end.lineEnd - em / 4}px`) })),
  );
  for (const { end, line } of brackets) {
    const first = placeOf(line, 0);
    const bracket = placeOf(line, end.at - 1);
    const isNarrowed = bracket.top === first.top && bracket.right - first.left < end.lineEnd - em / 4;
    if (isNarrowed) end.lineEnd -= em / 2;
  }
  block.replaceChildren();
  return learned;
}

interface DrawnInset {
  whole: Text;
  /** The text drawn on as many lines as possible. */
  broken: Text;
  /** The text drawn on lines with more or less text. */
  elsewhere: readonly Text[];
}

function measureInset({ whole, broken, elsewhere }: DrawnInset, em: number): Inset {
  const inset = whole.data;
  const { length } = inset;
  const places = Array.from({ length }, (_, at) => placeOf(broken, at));
  let blur = 0;
  const widthUpTo = (end: number) => {
    const { width } = placeOf(whole, 0, end);
    const inHalves = (Math.round((width / em) * 2) * em) / 2;
    if (Math.abs(width - inHalves) <= ROUNDING_PX) return inHalves;
    blur = Math.max(blur, ROUNDING_PX);
    return width;
  };
  /** Alone on its line, a bracket has back the half that it has given up for its neighbour. */
  const gainAt = (at: number) => {
    const isMark = at < length && inset[at] !== SQUARE;
    return isMark && (places[at] as DOMRect).width - placeOf(whole, at).width > em / 4 ? em / 2 : 0;
  };
  const breakAt = (at: number): InsetBreak => {
    const x = widthUpTo(at);
    const shown = inset.slice(0, at).replace(/[ \u3000]+$/, "").length;
    return { at, lineEnd: shown < at ? widthUpTo(shown) : x + gainAt(at - 1), lineStart: x - gainAt(at) };
  };

  const breaks: InsetBreak[] = [];
  let top: number | undefined;
  for (const [at, place] of places.entries()) {
    if (place.width === 0 || place.top === top) continue;
    if (top !== undefined) breaks.push(breakAt(at));
    top = place.top;
  }
  if (!inset.endsWith(SQUARE)) breaks.push(breakAt(length));
  for (const line of elsewhere) {
    const start = Math.max(0, line.data.indexOf(inset));
    const end = Math.min(length, line.length - start);
    blur = Math.max(blur, Math.abs(placeOf(line, start, start + end).width - placeOf(whole, 0, end).width));
  }
  return { width: widthUpTo(length), breaks, blur };
}

/** One for all: each range there is gets told of every change of the document. */
let range: Range | undefined;

function placeOf(text: Text, start: number, end = start + 1): DOMRect {
  range ??= document.createRange();
  range.setStart(text, start);
  range.setEnd(text, end);
  const places = range.getClientRects();
  return places[places.length - 1] ?? new DOMRect();
}

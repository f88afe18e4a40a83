import { isWordLikeSegment, wordEndAfter, wordStartBefore } from "#core/base/language/words.ts";
import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { sentenceAtDisplayOffset } from "../sentences/sentences.ts";
import { type Page, pageDisplayToRaw, pagePassage, pageRawToDisplay } from "./pages.ts";

/**
 * Between the rendered page and offsets. What makes it work: the text nodes under the element of class `reader-content` are
 * unit for unit the page's `displayText`, drawn with the author's own marks.
 */

const CONTENT_CLASS = "reader-content";
/** One that is larger than the text, and floats beside it. */
const INITIAL = ".el-drop-cap";

export interface TextNodeEntry {
  node: Text;
  /** The display offset, counted on the page, at which the node starts. */
  at: number;
}

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface WordRect {
  l: number;
  r: number;
  t: number;
  b: number;
  /** Display offsets on the page. */
  s: number;
  e: number;
}

export interface RawRange {
  rawStart: number;
  rawEnd: number;
  /** The selected text as the page has it: a browser leaves the initial out of a selection. */
  displayText: string;
}

export interface PageSelection {
  text: string;
  rawRange: RawRange;
  /** The selection's rectangle in the window. */
  rect: DOMRect;
}

export type ReportWarning = (message: string, fields: Record<string, unknown>) => void;
type Origin = Pick<DOMRect, "left" | "top">;

function elementOf(node: Node): Element | null {
  return node instanceof Element ? node : node.parentElement;
}

export function readerContentRoot(node: Node): Element | null {
  return elementOf(node)?.closest(`.${CONTENT_CLASS}`) ?? null;
}

export function indexTextNodes(root: Element): TextNodeEntry[] {
  const entries: TextNodeEntry[] = [];
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  let at = 0;
  for (let node = walker.nextNode() as Text | null; node; node = walker.nextNode() as Text | null) {
    entries.push({ node, at });
    at += node.length;
  }
  return entries;
}

/** -1 for a point in text that isn't the page's. */
export function displayOffsetOfPoint(root: Element, node: Node, offset: number): number {
  const index = indexTextNodes(root);
  const entry = index.find((candidate) => candidate.node === node);
  if (entry) return entry.at + offset;
  if (node instanceof Text) return -1;
  // A point between elements, as a triple click gives it: it stands where the next text begins.
  const point = root.ownerDocument.createRange();
  point.setStart(node, offset);
  const next = index.find((candidate) => point.comparePoint(candidate.node, 0) > 0);
  const last = index.at(-1);
  return next?.at ?? (last ? last.at + last.node.length : -1);
}

export function domPointAt(
  index: readonly TextNodeEntry[],
  displayOffset: number,
): { node: Text; offset: number } | null {
  const entry = index.findLast(({ at }) => at <= displayOffset) ?? index[0];
  if (!entry) return null;
  return { node: entry.node, offset: Math.max(0, Math.min(entry.node.length, displayOffset - entry.at)) };
}

export function displayRangeToDomRange(
  index: readonly TextNodeEntry[],
  displayStart: number,
  displayEnd: number,
): Range | null {
  const start = domPointAt(index, displayStart);
  const end = domPointAt(index, displayEnd);
  if (!start || !end) return null;
  const range = start.node.ownerDocument.createRange();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return range;
}

export function relativeRect(rect: DOMRect, origin: Origin): Rect {
  return {
    x: Math.round(rect.left - origin.left),
    y: Math.round(rect.top - origin.top),
    w: Math.round(rect.width),
    h: Math.round(rect.height),
  };
}

export function windowRect(rect: DOMRect): Rect {
  return relativeRect(rect, { left: 0, top: 0 });
}

/** One rectangle for each line, from top to bottom. */
export function mergeLineRects(rects: readonly Rect[]): Rect[] {
  const lines: Rect[] = [];
  for (const rect of rects.toSorted((a, b) => a.y - b.y || a.x - b.x)) {
    const line = lines.find((kept) => rect.y < kept.y + kept.h && rect.y + rect.h > kept.y);
    if (!line) {
      lines.push({ ...rect });
      continue;
    }
    const right = Math.max(line.x + line.w, rect.x + rect.w);
    const bottom = Math.max(line.y + line.h, rect.y + rect.h);
    line.x = Math.min(line.x, rect.x);
    line.y = Math.min(line.y, rect.y);
    line.w = right - line.x;
    line.h = bottom - line.y;
  }
  return lines;
}

function lineRectsOf(range: Range, origin: Origin): Rect[] {
  const rects = Array.from(range.getClientRects()).filter((rect) => rect.width > 0);
  return mergeLineRects(rects.map((rect) => relativeRect(rect, origin)));
}

function initialsOf(root: Element, index: readonly TextNodeEntry[]): TextNodeEntry[] {
  const initials = Array.from(root.querySelectorAll(INITIAL));
  return index.filter(({ node }) => initials.some((initial) => initial.contains(node)));
}

/** An initial floats beside its text: a browser selects the word or the paragraph without it. */
function withInitial(root: Element, displayStart: number): number {
  const before = indexTextNodes(root).find(({ node, at }) => at + node.length === displayStart);
  return before?.node.parentElement?.closest(INITIAL) ? before.at : displayStart;
}

/** A range that begins or ends in other text than the page's has no place on it. */
function displayRangeOf(range: Range, page: Page): { root: Element; displayStart: number; displayEnd: number } | null {
  if (range.collapsed) return null;
  const root = readerContentRoot(range.startContainer) ?? readerContentRoot(range.endContainer);
  if (!root) return null;
  const displayStart = withInitial(root, displayOffsetOfPoint(root, range.startContainer, range.startOffset));
  let displayEnd = displayOffsetOfPoint(root, range.endContainer, range.endOffset);
  if (displayStart < 0 || displayEnd < 0) return null;
  // The blank lines between a paragraph and the next one's element belong to neither.
  if (!(range.endContainer instanceof Text)) displayEnd = page.displayText.slice(0, displayEnd).trimEnd().length;
  return { root, displayStart, displayEnd };
}

export function rangeToRawRange(range: Range, page: Page, report: ReportWarning): RawRange | null {
  const found = displayRangeOf(range, page);
  if (!found) return null;
  const { displayStart, displayEnd } = found;
  const rawStart = pageDisplayToRaw(page, displayStart);
  const rawEnd = pageDisplayToRaw(page, displayEnd);
  if (rawStart < rawEnd) {
    const displayText = pagePassage(page, displayStart, displayEnd);
    clientLogger.info("[rangeToRawRange]", { displayText, displayStart, displayEnd, rawStart, rawEnd });
    return { rawStart, rawEnd, displayText };
  }
  report("rangeToRawRange: invalid raw range", { rawStart, rawEnd, displayStart, displayEnd });
  return null;
}

/** What is selected on the page. Whether selecting is allowed at the moment is the caller's question. */
export function selectionToRawRange(page: Page | null, report: ReportWarning): PageSelection | null {
  const selection = window.getSelection();
  if (!page || !selection || selection.isCollapsed) return null;
  const range = selection.getRangeAt(0);
  if (elementOf(range.commonAncestorContainer)?.closest('[data-overlay="sentence-analysis"]')) return null;
  const rawRange = rangeToRawRange(range, page, report);
  const text = rawRange?.displayText.trim() ?? "";
  return rawRange && text.length > 1 ? { text, rawRange, rect: range.getBoundingClientRect() } : null;
}

/** Widens what is selected on the page until it cuts no word. A single letter is a slip of the hand and stays one. */
export function selectWholeWords(page: Page | null): void {
  const selection = window.getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  const found = page && range && displayRangeOf(range, page);
  if (!found) return;
  const { root, displayStart, displayEnd } = found;
  if (page.displayText.slice(displayStart, displayEnd).trim().length < 2) return;
  const start = inSentence(page, displayStart, wordStartBefore);
  const end = inSentence(page, displayEnd, wordEndAfter);
  const index = indexTextNodes(root);
  const first = start < displayStart && domPointAt(index, start);
  // Behind the last letter, and not before whatever comes next, which may stand on another line.
  const last = end > displayEnd && domPointAt(index, end - 1);
  if (first) range.setStart(first.node, first.offset);
  if (last) range.setEnd(last.node, last.offset + 1);
}

/** Looks from a place within its sentence only: the next one may follow without a blank. */
function inSentence(page: Page, displayOffset: number, edgeFrom: (text: string, at: number) => number): number {
  const sentence = sentenceAtDisplayOffset(page.sentences, page.displayStart + displayOffset);
  if (!sentence) return displayOffset;
  const before = sentence.displayStart - page.displayStart;
  return before + edgeFrom(sentence.displayText, displayOffset - before);
}

/** The boxes of the page's words; one that breaks over two lines, or has an initial, has two with the same offsets. */
function wordRects(
  root: Element,
  language: string,
  origin: Origin,
  isWanted: (segment: Intl.SegmentData) => boolean,
): WordRect[] {
  const segmenter = new Intl.Segmenter(language || undefined, { granularity: "word" });
  const range = root.ownerDocument.createRange();
  // A paragraph in one piece: a segmenter takes longer to begin with a text than to go through it.
  return paragraphsOf(root).flatMap((index) => {
    const start = index[0]?.at ?? 0;
    const text = index.map(({ node }) => node.data).join("");
    let from = 0;
    return Array.from(segmenter.segment(text)).flatMap((segment) => {
      if (!isWanted(segment)) return [];
      const s = start + segment.index;
      const e = s + segment.segment.length;
      while (endOf(index[from]) <= s) from += 1;
      const rects: Rect[] = [];
      for (let entry = index[from], at = from; entry && entry.at < e; at += 1, entry = index[at]) {
        range.setStart(entry.node, Math.max(0, s - entry.at));
        range.setEnd(entry.node, Math.min(entry.node.length, e - entry.at));
        rects.push(...lineRectsOf(range, origin));
      }
      return rects.map(({ x, y, w, h }) => ({ l: x, r: x + w, t: y, b: y + h, s, e }));
    });
  });
}

/** No sign needs to stand between the last word of one and the first of the next. */
function paragraphsOf(root: Element): TextNodeEntry[][] {
  const paragraphOf = ({ node }: TextNodeEntry) =>
    Array.from(root.children).find((child) => child.contains(node)) ?? node;
  return [...Map.groupBy(indexTextNodes(root), paragraphOf).values()];
}

function endOf(entry: TextNodeEntry | undefined): number {
  return entry ? entry.at + entry.node.length : Number.POSITIVE_INFINITY;
}

export function wordLikeRects(root: Element, language: string, origin: Origin): WordRect[] {
  return wordRects(root, language, origin, isWordLikeSegment);
}

/** Punctuation counts, blanks don't. */
export function segmentRects(root: Element, language: string, origin: Origin): WordRect[] {
  return wordRects(root, language, origin, ({ segment }) => segment.trim() !== "");
}

/**
 * One rectangle for each line of the part of a raw range that lies on the page, and one for an initial. Many ranges can
 * share one index.
 */
export function rawRangeRects(
  root: Element,
  page: Page,
  rawStart: number,
  rawEnd: number,
  origin: Origin,
  index: readonly TextNodeEntry[] = indexTextNodes(root),
): Rect[] {
  if (rawEnd <= page.rawStart || rawStart >= page.rawEnd) return [];
  const start = pageRawToDisplay(page, rawStart);
  const end = pageRawToDisplay(page, rawEnd);
  // An initial is as high as several lines, which it would join to one.
  const initials = initialsOf(root, index);
  const cuts = initials.flatMap(({ at, node }) => [at, at + node.length]).filter((at) => at > start && at < end);
  return [start, ...cuts].flatMap((from, piece) => {
    const initial = initials.find(({ at }) => at === from)?.node.parentElement;
    if (initial) return [relativeRect(initial.getBoundingClientRect(), origin)];
    const range = displayRangeToDomRange(index, from, cuts[piece] ?? end);
    return range ? lineRectsOf(range, origin) : [];
  });
}

/** The place of a passage in a paragraph; if it isn't there word for word, from its first to its last longer word. */
export function subTextSpan(
  text: string,
  subText: string,
  words: readonly { word: string }[],
): { start: number; end: number } {
  const exact = text.indexOf(subText);
  if (exact >= 0) return { start: exact, end: exact + subText.length };

  const isLonger = ({ word }: { word: string }) => word.trim().length > 1;
  const first = (words.find(isLonger) ?? words[0])?.word;
  const start = first ? text.indexOf(first) : -1;
  if (start < 0) return { start: 0, end: text.length };
  const last = (words.findLast(isLonger) ?? words.at(-1))?.word ?? "";
  const lastStart = text.indexOf(last, start);
  return { start, end: lastStart < 0 ? text.length : lastStart + last.length };
}

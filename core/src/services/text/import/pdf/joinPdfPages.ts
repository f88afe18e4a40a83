import { CJK_END, CJK_START, LOWER_START, quantile, SENTENCE_END } from "../../lineText.ts";
import { columnsOf } from "./inReadingOrder.ts";
import type { PdfLine } from "./pdfLines.ts";

interface Line extends PdfLine {
  page: number;
  /** How far it begins from the left edge of its column, and how far it ends from the right one. */
  indent: number;
  room: number;
  /** Soft hyphens don't arrive here: in justified text the line seems to end before the others. */
  lostHyphen: boolean;
  isVerse: boolean;
}

interface Paragraph {
  /** All but the last line. To look at this one in the whole text would copy that for each line. */
  text: string;
  lastLine: string;
  isSetInLines: boolean;
  lines: Line[];
}

const newParagraph = (): Paragraph => ({ text: "", lastLine: "", isSetInLines: false, lines: [] });
const textOf = ({ text, lastLine }: Paragraph) => text + lastLine;

/** Much of this is a matter of taste in typesetting: the factors are multiples of the height of the letters. */
const INDENT_FACTOR = 0.8;
const SHORT_LINE_FACTOR = 2;
const FLUSH_FACTOR = 0.05;
const SIZE_CHANGE = 0.15;
const NOTE_SIZE_CHANGE = 0.05;
const WIDE_SPACING = 1.4;
const EDGE_QUANTILE = 0.1;
/** As many lines that end at the same place show where a column ends. */
const FLUSH_LINES = 3;
/** In justified text more do. */
const JUSTIFIED_SHARE = 0.4;
/** Hyphens may stand out into the margin. */
const HYPHEN_WIDTH = [0.1, 0.45] as const;
/** Fewer lines than this end a little early by chance. */
const LEAST_LOST_HYPHENS = 0.02;

/** Nearly all lines of verse begin with a capital, and most end within a sentence. In prose that happens by chance. */
const VERSE_LINE = /^["'\p{Pi}\p{Pf}\p{Ps}\p{Pd}]*\p{Lu}/u;
const VERSE_SHARE = 0.95;
const SHORTEST_VERSE = 10;
const FULL_STOP_END = /\p{STerm}\P{L}*$/u;
const MOST_FULL_STOPS = 0.5;

const PARAGRAPH_BREAK = "\n\n";
const LINE_BREAK = "\n";
const SOFT = "";

const HYPHEN_END = /\p{L}[-\u00AD]$/u;
/** "Ein- und Ausgang": the hyphen stands for the rest of the word. */
const AFTER_OPEN_HYPHEN = /^(?:und|oder|bis|bzw|and|or|to|en|of|et|ou)(?!\p{L})/u;
const BULLET = /^[•◦▪▫‣∙●○■□➢✓]/;
const LIST_LABEL = /^(?:[-–—*·]|\(?(?:\d{1,3}|[a-z]|[ivx]+)[.)]|[a-z\d]{1,3}(?:\.\d+)+\.?)\s/i;
/** The end of a line in a printed table of contents: dots as far as the number of the page. */
const LEADERS = /(?:\s?[.·…]){4,}\s*(?=\S{1,6}$)/;
const LONGEST_LINE = 300;

/**
 * The lines of a document joined to paragraphs, which are parted by blank lines, and where in the text each page
 * begins.
 */
export function joinPdfPages(pages: readonly PdfLine[][]): { text: string; starts: number[] } {
  const lines = placeInColumns(pages);
  const brokenWords = lines.filter(
    ({ text }, at) => HYPHEN_END.test(text) && LOWER_START.test(lines[at + 1]?.text ?? ""),
  );
  const endingEarly = lines.filter(({ lostHyphen }) => lostHyphen);
  const losesHyphens = endingEarly.length > Math.max(brokenWords.length, lines.length * LEAST_LOST_HYPHENS);
  const spacings = pages.map((page) =>
    quantile(
      page.slice(1).map(({ position }, at) => position - (page[at]?.position ?? 0)),
      0.5,
    ),
  );
  const textSize = quantile(
    lines.map(({ size }) => size),
    0.5,
  );
  const starts: number[] = [];
  const paragraphs: string[] = [];
  let offset = 0;
  let open = newParagraph();
  /** What the notes at the foot of a page cut in two. They follow once it has come to its end. */
  let interrupted: Paragraph | undefined;
  let notes: string[] = [];

  const close = (...texts: string[]) => {
    paragraphs.push(...texts);
    offset += texts.reduce((length, text) => length + text.length + PARAGRAPH_BREAK.length, 0);
  };
  const endParagraph = (line: Line) => {
    if (interrupted) {
      notes.push(textOf(open));
      if (continues(line, interrupted)) {
        open = interrupted;
        interrupted = undefined;
        return;
      }
    }
    const isNote = line.size < textSize * (1 - NOTE_SIZE_CHANGE);
    const isCut = isOfSize(open.lines.at(-1), textSize) && !SENTENCE_END.test(open.lastLine);
    if (isNote && (interrupted || isCut)) {
      interrupted ??= open;
    } else {
      close(textOf(interrupted ?? open), ...notes);
      interrupted = undefined;
      notes = [];
    }
    open = newParagraph();
  };

  for (const [at, line] of lines.entries()) {
    const spacing = spacings[line.page] ?? 0;
    const lineEnd = open.lines.length > 0 ? lineEndBefore(line, lines[at + 1], open, spacing) : SOFT;
    if (lineEnd === PARAGRAPH_BREAK) endParagraph(line);
    if (lineEnd === LINE_BREAK) open.isSetInLines = true;
    open.text +=
      lineEnd === LINE_BREAK
        ? open.lastLine + LINE_BREAK
        : openEnd(open.lastLine, line.text, losesHyphens && open.lines.at(-1)?.lostHyphen);
    open.lastLine = "";
    while (starts.length <= line.page) starts.push(offset + textOf(interrupted ?? open).length);
    // On pages of another width the dots would only fill lines.
    open.lastLine = hasLeaders(line) ? line.text.replace(LEADERS, " … ") : line.text;
    open.lines.push(line);
  }
  if (interrupted) close(textOf(interrupted), ...notes, textOf(open));
  else close(textOf(open), ...notes);
  while (starts.length < pages.length) starts.push(offset - PARAGRAPH_BREAK.length);
  return { text: paragraphs.join(PARAGRAPH_BREAK), starts };
}

const isOfSize = (line: Line | undefined, size: number) =>
  line !== undefined && Math.abs(line.size - size) <= NOTE_SIZE_CHANGE * size;

/** Whether a line goes on, in another column or on another page, with the sentence that a paragraph stopped in. */
function continues(line: Line, { lines }: Paragraph): boolean {
  const last = lines.at(-1);
  if (!last || !isOfSize(line, last.size) || !LOWER_START.test(line.text)) return false;
  return line.page > last.page || line.position < last.position;
}

/** What the end of the line before means: a new paragraph, a line of its own as in verse, or nothing. */
function lineEndBefore(
  line: Line,
  next: Line | undefined,
  { isSetInLines, lines: paragraph }: Paragraph,
  spacing: number,
): string {
  const [first = line, before = first] = [paragraph[0], paragraph.at(-1)];
  const { size } = before;
  if (Math.abs(line.size - size) > SIZE_CHANGE * size) return PARAGRAPH_BREAK;
  if (line.page === before.page && line.position - before.position > WIDE_SPACING * spacing) return PARAGRAPH_BREAK;
  if (hasLeaders(before) || BULLET.test(line.text)) return PARAGRAPH_BREAK;

  if (before.isVerse && line.isVerse) return LOWER_START.test(line.text) ? SOFT : LINE_BREAK;
  if (HYPHEN_END.test(before.text) && LOWER_START.test(line.text)) return SOFT;

  const endedSentence = SENTENCE_END.test(before.text);
  const shift = line.indent - before.indent;
  const isShifted = Math.abs(shift) > INDENT_FACTOR * size;
  if (LIST_LABEL.test(line.text) && (endedSentence || isShifted || hasLeaders(line))) return PARAGRAPH_BREAK;
  if (stoppedShort(before, line, paragraph.at(-2), endedSentence)) {
    const isVerse = isSetInLines || (!endedSentence && line.page === before.page);
    const goesOn = isVerse && !LIST_LABEL.test(line.text) && line.room > SHORT_LINE_FACTOR * size;
    return goesOn ? LINE_BREAK : PARAGRAPH_BREAK;
  }
  if (!isShifted) return SOFT;
  // The first line of a paragraph may stand out to either side, and the second one goes back.
  const isListed = BULLET.test(first.text) || LIST_LABEL.test(first.text);
  if (paragraph.length === 1) return endedSentence && shift > 0 !== isListed ? PARAGRAPH_BREAK : SOFT;
  const standsOut = next?.page === line.page && (line.indent - next.indent) * Math.sign(shift) > INDENT_FACTOR * size;
  return endedSentence || standsOut ? PARAGRAPH_BREAK : SOFT;
}

const hasLeaders = ({ text }: Line) => text.length < LONGEST_LINE && LEADERS.test(text);

/** Whether there was room for the next word. */
function stoppedShort(before: Line, line: Line, beforeThat: Line | undefined, endedSentence: boolean): boolean {
  const [word = ""] = CJK_START.test(line.text) ? [line.text.slice(0, 2)] : line.text.split(" ", 1);
  const unitWidth = (line.end - line.start) / line.text.length;
  const needed = (word.length + 1) * unitWidth + (endedSentence ? 0 : SHORT_LINE_FACTOR * before.size);
  if (before.room <= needed) return false;
  // Text beside a picture has an edge of its own.
  return (
    (before.isRow && line.isRow) ||
    ![line, beforeThat].some((other) => other && Math.abs(other.end - before.end) < FLUSH_FACTOR * before.size)
  );
}

/** The last line of a paragraph, ready for the next one. */
function openEnd(before: string, line: string, lostHyphen = false): string {
  if (before === "" || (lostHyphen && LOWER_START.test(line))) return before;
  if (HYPHEN_END.test(before) && !AFTER_OPEN_HYPHEN.test(line)) {
    return LOWER_START.test(line) ? before.slice(0, -1) : before;
  }
  return CJK_END.test(before) && CJK_START.test(line) ? before : `${before} `;
}

/** Left and right pages have other margins, and a page may have several columns. */
function placeInColumns(pages: readonly PdfLine[][]): Line[] {
  const columns = pages.flatMap((lines, page) => columnsOf(lines).map((column) => ({ page, lines: column })));
  const edges = columns.map(({ lines }) => ({
    left: quantile(
      lines.map(({ start }) => start),
      EDGE_QUANTILE,
    ),
    right: quantile(
      lines.map(({ end }) => end),
      1 - EDGE_QUANTILE,
    ),
  }));
  const usualWidth = quantile(
    columns.flatMap(({ lines }, at) => lines.map(() => (edges[at]?.right ?? 0) - (edges[at]?.left ?? 0))),
    0.5,
  );
  return columns.flatMap(({ page, lines }, at) => {
    const { left = 0, right = 0 } = edges[at] ?? {};
    const flush = lines.filter(({ end, size }) => Math.abs(end - right) < FLUSH_FACTOR * size);
    const justifiedEnd = commonEnd(lines);
    const isVerse =
      Number.isNaN(justifiedEnd) && looksLikeVerse(lines.map(({ text }) => text).filter((text) => /\p{L}/u.test(text)));
    const edge = flush.length < FLUSH_LINES ? Math.max(right, left + usualWidth) : right;
    return lines.map((line) => {
      const missing = (justifiedEnd - line.end) / line.size;
      const lostHyphen = missing > HYPHEN_WIDTH[0] && missing < HYPHEN_WIDTH[1] && /\p{Ll}$/u.test(line.text);
      return { ...line, page, indent: line.start - left, room: edge - line.end, lostHyphen, isVerse };
    });
  });
}

function looksLikeVerse(lines: readonly string[]): boolean {
  const countOf = (pattern: RegExp) => lines.filter((line) => pattern.test(line)).length;
  return (
    lines.length >= SHORTEST_VERSE &&
    countOf(VERSE_LINE) >= lines.length * VERSE_SHARE &&
    countOf(FULL_STOP_END) <= lines.length * MOST_FULL_STOPS
  );
}

/** Where the lines of a justified column end; not a number for other columns. */
function commonEnd(lines: readonly PdfLine[]): number {
  const sorted = lines.toSorted((a, b) => a.end - b.end);
  let most = Math.max(FLUSH_LINES, lines.length * JUSTIFIED_SHARE);
  let common = Number.NaN;
  let first = 0;
  for (const [last, { end, size }] of sorted.entries()) {
    while (end - (sorted[first]?.end ?? end) > 2 * FLUSH_FACTOR * size) first += 1;
    if (last - first < most) continue;
    most = last - first + 1;
    common = sorted[(first + last) >> 1]?.end ?? end;
  }
  return common;
}

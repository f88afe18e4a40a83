import { quantile } from "../../lineText.ts";
import { columnsOf } from "./inReadingOrder.ts";
import type { PdfLine } from "./pdfLine.ts";

export interface PlacedLine extends PdfLine {
  page: number;
  /** How far it begins from the left edge of its column, and how far it ends from the right one. */
  indent: number;
  room: number;
  /** Soft hyphens don't arrive here: in justified text the line seems to end before the others. */
  lostHyphen: boolean;
  /** Whether most lines around it fill the column: then one that doesn't was ended by its author. */
  isJustified: boolean;
  isVerse: boolean;
}

/** Lines end at the same place if that differs by less than so many heights of a letter. */
export const FLUSH_FACTOR = 0.05;
/** They begin at the same place if that differs by less than this. */
export const SAME_INDENT = 0.2;
/** A line stands in if it begins further to the right by more than this. */
export const INDENT_FACTOR = 0.8;
/** So many lines of a column may stand out over its edges. */
const EDGE_QUANTILE = 0.1;
/** As many lines that end at the same place show where a column ends. */
const FLUSH_LINES = 3;
/** In justified text, so many of all lines end at the same place. */
const JUSTIFIED_SHARE = 0.4;
/** What stands in a frame is indented by more than so many heights of a letter. Lists and first lines are by less. */
const DEEP_INDENT = 2;
/** A frame shows by so many lines of so many letters that end at its edge, and by such a share of all its lines. */
const FEWEST_BOXED = 5;
const SHORTEST_BOXED = 40;
const BOXED_SHARE = 0.3;
/** How much earlier a line ends that has lost its hyphen, in heights of a letter. Hyphens may stand out into the margin. */
const HYPHEN_WIDTH = [0.1, 0.45] as const;

/** Nearly all lines of verse begin with a capital, and most end within a sentence. In prose that happens by chance. */
const VERSE_LINE = /^["'\p{Pi}\p{Pf}\p{Ps}\p{Pd}]*\p{Lu}/u;
const VERSE_SHARE = 0.9;
const SHORTEST_VERSE = 10;
const FULL_STOP_END = /\p{STerm}\P{L}*$/u;
const MOST_FULL_STOPS = 0.7;

export const isFirstLine = (line: PlacedLine, next: PlacedLine | undefined) =>
  next?.page === line.page && line.indent - next.indent > INDENT_FACTOR * line.size;

/** Left and right pages have other margins, and a page may have several columns. */
export function placeInColumns(pages: readonly PdfLine[][]): PlacedLine[] {
  const columns = pages.flatMap((lines, page) =>
    columnsOf(lines).map((column, _, { length }) => ({
      page,
      lines: column,
      isOnlyOne: length === 1,
      justifiedEnd: commonEnd(column),
    })),
  );
  const justifiedLines = columns.flatMap(({ lines, justifiedEnd }) => (Number.isNaN(justifiedEnd) ? [] : lines));
  const isBookJustified = justifiedLines.length * 2 > pages.flat().length;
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
  const placed = columns.flatMap(({ page, lines, isOnlyOne, justifiedEnd }, at) => {
    const { left = 0, right = 0 } = edges[at] ?? {};
    const flush = lines.filter(({ end, size }) => Math.abs(end - right) < FLUSH_FACTOR * size);
    const isRagged = Number.isNaN(justifiedEnd);
    const isJustified = !isRagged && lines.length >= SHORTEST_VERSE;
    const isVerse = isRagged && looksLikeVerse(lines.map(({ text }) => text).filter((text) => /\p{L}/u.test(text)));
    // In a justified book a whole page that isn't is one of verse.
    const isNarrow = isRagged && isBookJustified && isOnlyOne;
    const edge = flush.length < FLUSH_LINES || isNarrow ? Math.max(right, left + usualWidth) : right;
    return lines.map((line) => {
      const missing = (justifiedEnd - line.end) / line.size;
      const lostHyphen = missing > HYPHEN_WIDTH[0] && missing < HYPHEN_WIDTH[1] && /\p{Ll}$/u.test(line.text);
      return { ...line, page, indent: line.start - left, room: edge - line.end, lostHyphen, isJustified, isVerse };
    });
  });
  return placeInBoxes(placed);
}

/** Notes and warnings often stand in a frame, whose edge a few lines alone don't tell, but those of all its like do. */
function placeInBoxes(lines: readonly PlacedLine[]): PlacedLine[] {
  const keyOf = ({ indent, size }: PlacedLine) => (indent > DEEP_INDENT * size ? Math.round(indent) : 0);
  const edges = new Map<number, number>();
  // Titles in the middle of a page may all be as long.
  const long = lines.filter(({ text }) => text.length >= SHORTEST_BOXED);
  for (const [key, own] of Map.groupBy(long, keyOf)) {
    const edge = quantile(
      own.map(({ room }) => room),
      EDGE_QUANTILE,
    );
    const full = own.filter(({ room, size }) => Math.abs(room - edge) < FLUSH_FACTOR * size);
    const isBox = key > 0 && own.every(({ size }) => edge > size);
    if (isBox && full.length >= Math.max(FEWEST_BOXED, own.length * BOXED_SHARE)) edges.set(key, edge);
  }
  return lines.map((line) => {
    const edge = edges.get(keyOf(line));
    return edge === undefined ? line : { ...line, room: line.room - edge };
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

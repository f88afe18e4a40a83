import { LOWER_START } from "../../lineText.ts";
import type { PdfLine, Words } from "./pdfLine.ts";

/** Cells are parted by a wide blank, which nobody reads aloud or takes for a mark of the author. */
export const BETWEEN_CELLS = "\u2003";
/** The lines of a cell are at most so many heights of a letter apart, */
const LINE_STEP = 1.6;
/** begin at places that differ by less than this, */
const SAME_PLACE = 0.6;
/** and have the next row within this distance. */
const ROW_GAP = 4;
/** Two cells have more room between them than two words of one. */
const CELL_GAP = 1.2;
/** What has more lines is a column of text, and no cell. */
const MOST_CELL_LINES = 12;
const MOST_CELLS = 20;
/** Two columns are text if they have so many lines of so many letters, and so many of these begin small, as cells don't. */
const FEWEST_TEXT_LINES = 6;
const TEXT_LENGTH = 25;
const LOWER_SHARE = 0.4;
/** If a cell has more lines and all begin with a capital, it is verse beside the name of its speaker. */
const VERSE_LINES = 2;

/** The room between one cell and the next. */
type Gap = [start: number, end: number];

/**
 * The lines with each row of a table as one. Its cells are drawn one after the other, which would make a paragraph of
 * every line of theirs.
 */
export function withWholeRows(drawn: readonly PdfLine[]): PdfLine[] {
  const lines = withNarrowRows(drawn);
  /** The printed lines of each row. Any other line is alone. */
  const rows: PdfLine[][] = [];
  for (let at = 0; at < lines.length; ) {
    const [line, cells] = [lines[at] as PdfLine, rowAt(lines, at)];
    const after = at + cells.reduce((sum, cell) => sum + cell.length, 0);
    // A single one may as well be two columns of text.
    const isInTable = () =>
      line.isRow ||
      isNear(rows.at(-1), line) ||
      isNear(lines.slice(after, after + 1), lines[after - 1] ?? line) ||
      rowAt(lines, after).length > 1;
    const isRow = (cells.length > 1 || (line.isRow && after > at + 1)) && isInTable();
    rows.push(isRow ? cells.flat() : [line]);
    at = isRow ? after : at + 1;
  }
  return tablesOf(rows).flatMap(withCellsApart);
}

const isRow = (row: readonly PdfLine[]) => row.length > 1 || row[0]?.isRow === true;
const isNear = (row: readonly PdfLine[] | undefined, line: PdfLine) =>
  row !== undefined && isRow(row) && isWithinGap(extentOf(row)[1], line);
const isWithinGap = (position: number, line: PdfLine) => Math.abs(line.position - position) < ROW_GAP * line.size;

/** The cells of the row that begins with a line, each with its lines; only the first one when there is no row. */
function rowAt(lines: readonly PdfLine[], at: number): PdfLine[][] {
  const first = cellAt(lines, at);
  const [line] = first;
  if (!line) return [];
  const edge = secondCell(line) ?? Math.max(...first.map(({ end }) => end));
  const cells = [first];
  let next = at + first.length;
  while (cells.length < MOST_CELLS) {
    const cell = cellAt(lines, next);
    const [begin] = cell;
    if (!begin || begin.start <= edge - SAME_PLACE * line.size || !isBeside(cell, cells.flat(), line.isRow)) break;
    // A row of its own, further to the right.
    if (line.isRow && begin.isRow && begin.position > extentOf(cells.flat())[1]) break;
    cells.push(cell);
    next += cell.length;
  }
  const others = cells.flat().slice(first.length);
  const isVerse = others.length > VERSE_LINES && others.every(({ text }) => /^\P{L}*\p{Lu}/u.test(text));
  return isVerse ? [first] : cells;
}

/** Where the second cell of a row begins. A number may stand a little apart from its title. */
function secondCell(line: PdfLine): number | undefined {
  if (!line.isRow) return undefined;
  const gaps = gapsOf(line);
  return (gaps.find(([start, end]) => end - start > CELL_GAP * line.size) ?? gaps[0])?.[1];
}

/** Lines below one another. */
function cellAt(lines: readonly PdfLine[], at: number): PdfLine[] {
  const first = lines[at];
  if (!first) return [];
  let end = at + 1;
  while (end - at < MOST_CELL_LINES && !first.isRow) {
    const [before, line] = [lines[end - 1], lines[end]];
    if (!before || !line || line.isRow) break;
    const step = (line.position - before.position) / first.size;
    if (step <= 0 || step > LINE_STEP || Math.abs(line.start - first.start) > SAME_PLACE * first.size) break;
    end += 1;
  }
  return lines.slice(at, end);
}

/** Whether a cell stands at the height of the others. Those of a row that is known may also go on below it. */
function isBeside(cell: readonly PdfLine[], others: readonly PdfLine[], isRow: boolean): boolean {
  const [[top, bottom], [otherTop, otherBottom], size] = [extentOf(cell), extentOf(others), cell[0]?.size ?? 0];
  if (isRow) return top < otherBottom + LINE_STEP * size && bottom > otherTop - LINE_STEP * size;
  return [top - otherTop, bottom - otherBottom, (top + bottom - otherTop - otherBottom) / 2].some(
    (distance) => Math.abs(distance) < SAME_PLACE * size,
  );
}

function extentOf(lines: readonly PdfLine[]): [top: number, bottom: number] {
  const positions = lines.map(({ position }) => position);
  return [Math.min(...positions), Math.max(...positions)];
}

/** The lines with those as rows whose words stand apart only a little, but just where those of other rows do. */
function withNarrowRows(lines: readonly PdfLine[]): PdfLine[] {
  const known = lines.map((line, at) =>
    !line.isRow && [-1, 1].every((step) => isAligned(line, lines[at + step])) ? { ...line, isRow: true } : line,
  );
  const compare = (at: number, step: number) => {
    const line = known[at];
    if (!line?.groups || line.isRow) return;
    // The lines between may be the rest of a cell.
    for (let other = at + step; other !== at + step * MOST_CELL_LINES; other += step) {
      const row = known[other];
      if (!row || !isWithinGap(row.position, line)) return;
      if (!row.isRow) continue;
      if (isAligned(line, row)) known[at] = { ...line, isRow: true };
      return;
    }
  };
  for (let at = 1; at < known.length; at += 1) compare(at, -1);
  for (let at = known.length - 2; at >= 0; at -= 1) compare(at, 1);
  return known;
}

/** Whether the words of a line stand apart only where those of another do. */
function isAligned(line: PdfLine, other: PdfLine | undefined): boolean {
  if (!line.groups || !other?.groups || !isWithinGap(other.position, line)) return false;
  const gaps = gapsOf(other);
  // The words behind the gap reach into the next column. Otherwise they are the rest of a cell.
  return gapsOf(line).every(([start, end], at) =>
    gaps.some((gap) => start < gap[1] && gap[0] < end && (line.groups?.[at + 1]?.end ?? 0) > gap[1]),
  );
}

const gapsOf = ({ groups = [] }: PdfLine) => gapsBetween(groups);
const gapsBetween = (words: readonly { start: number; end: number }[]) =>
  words.slice(1).map(({ start }, at): Gap => [words[at]?.end ?? start, start]);

/** Rows below one another with a gap at the same place. What else there is stands alone. */
function tablesOf(rows: readonly PdfLine[][]): PdfLine[][][] {
  const tables: PdfLine[][][] = [];
  let gapsBefore: readonly Gap[] = [];
  for (const row of rows) {
    const gaps = isRow(row) ? gapsBetween(columnsOf(row)) : [];
    const isNext = gaps.some((gap) => gapsBefore.some((one) => gap[0] < one[1] && one[0] < gap[1]));
    if (isNext && isNear(tables.at(-1)?.at(-1), row[0] as PdfLine)) tables.at(-1)?.push(row);
    else tables.push([row]);
    gapsBefore = gaps;
  }
  return tables;
}

const wordsOf = (line: PdfLine): readonly Words[] => (line.isRow && line.groups) || [line];

/** Where the words of some lines stand, seen from above. */
function columnsOf(lines: readonly PdfLine[]): { start: number; end: number }[] {
  const columns: { start: number; end: number }[] = [];
  for (const { start, end } of lines.flatMap(wordsOf).sort((a, b) => a.start - b.start)) {
    const last = columns.at(-1);
    if (last && start < last.end) last.end = Math.max(last.end, end);
    else columns.push({ start, end });
  }
  return columns;
}

function withCellsApart(rows: readonly PdfLine[][]): PdfLine[] {
  if (rows.length === 1 && rows[0]?.length === 1) return rows[0];
  const gaps = gapsBetween(columnsOf(rows.flat()));
  const columns = gaps.length === 1 ? textColumns(rows, gaps[0] as Gap) : [];
  if (columns.length > 0) return columns;
  const cells = rows.map((row) => cellsOf(row, gaps));
  const isWrapped = cells.flat().some((cell) => cell.length > 1);
  const between = listsPages(cells) ? " " : BETWEEN_CELLS;
  return rows.map((row, at) => asOneLine(row, cells[at] ?? [], isWrapped, between));
}

/**
 * Two columns of text that were drawn line by line across the page, as some recognizers of scans do, one below the other;
 * none where it is a table.
 */
function textColumns(rows: readonly PdfLine[][], [, edge]: Gap): PdfLine[] {
  if (rows.length < FEWEST_TEXT_LINES || rows.some((row) => row.length > 1)) return [];
  const columns = [true, false].map((isLeft) =>
    rows.flat().flatMap((line): PdfLine[] => {
      const words = wordsOf(line).filter(({ start }) => start < edge === isLeft);
      const [first, last] = [words[0], words.at(-1)];
      const text = words.map((group) => group.text).join(" ");
      return first && last
        ? [{ ...line, text, start: first.start, end: last.end, isRow: false, groups: undefined }]
        : [];
    }),
  );
  const isText = columns.every(
    (lines) =>
      lines.reduce((sum, { text }) => sum + text.length, 0) > lines.length * TEXT_LENGTH &&
      lines.filter(({ text }) => LOWER_START.test(text)).length > lines.length * LOWER_SHARE,
  );
  return isText ? columns.flat() : [];
}

/** A printed table of contents is text with numbers behind it that only grow. */
function listsPages(rows: readonly string[][][]): boolean {
  const pages = rows.map((cells) => Number(cells.at(-1)?.join()));
  return rows.length > 2 && pages.every((page, at) => page >= (pages[at - 1] ?? 1));
}

/** The printed lines of each cell. `gaps` are those between the columns of the table. */
function cellsOf(row: readonly PdfLine[], gaps: readonly Gap[]): string[][] {
  const cells: { start: number; end: number; lines: string[] }[] = [];
  for (const line of row.toSorted((a, b) => a.position - b.position)) {
    const parts: Words[] = [];
    for (const words of wordsOf(line)) {
      const before = parts.at(-1);
      const isApart =
        !before ||
        words.start - before.end > CELL_GAP * line.size ||
        gaps.some(([start, end]) => before.end <= start && end <= words.start);
      if (isApart) parts.push({ ...words });
      else Object.assign(before, { text: `${before.text} ${words.text}`, end: words.end });
    }
    for (const { text, start, end } of parts) {
      const cell = cells.find((other) => start < other.end && other.start < end);
      if (cell) {
        cell.lines.push(text);
        cell.start = Math.min(cell.start, start);
        cell.end = Math.max(cell.end, end);
      } else cells.push({ start, end, lines: [text] });
    }
  }
  return cells.sort((a, b) => a.start - b.start).map(({ lines }) => lines);
}

function asOneLine(lines: readonly PdfLine[], cells: string[][], isWrapped: boolean, between: string): PdfLine {
  return {
    ...(lines[0] as PdfLine),
    text: cells.flat().join(between),
    ...(isWrapped && { cells }),
    isRow: true,
    start: Math.min(...lines.map(({ start }) => start)),
    end: Math.max(...lines.map(({ end }) => end)),
    position: extentOf(lines)[1],
    height: Math.min(...lines.map(({ height }) => height)),
  };
}

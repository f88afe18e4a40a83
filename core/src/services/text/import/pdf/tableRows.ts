import type { PdfLine } from "./pdfLines.ts";

/** In heights of a letter. */
const LINE_STEP = 1.6;
const SAME_PLACE = 0.6;
const ROW_GAP = 4;
/** Longer ones are columns of text. */
const MOST_CELL_LINES = 12;
const MOST_CELLS = 20;
/** More lines than this that all begin with a capital are verse beside the name of its speaker. */
const VERSE_LINES = 2;

/**
 * The lines with each row of a table as one. Its cells are drawn one after the other, which would make a paragraph of
 * every line of theirs.
 */
export function withWholeRows(lines: readonly PdfLine[]): PdfLine[] {
  const rows: PdfLine[] = [];
  for (let at = 0; at < lines.length; ) {
    const [line, cells] = [lines[at] as PdfLine, rowAt(lines, at)];
    const after = at + cells.reduce((sum, cell) => sum + cell.length, 0);
    // A single one may as well be two columns of text.
    const isInTable = () =>
      line.isRow ||
      isNear(rows.at(-1), line) ||
      isNear(lines[after], lines[after - 1] ?? line) ||
      rowAt(lines, after).length > 1;
    const isRow = (cells.length > 1 || (line.isRow && after > at + 1)) && isInTable();
    rows.push(isRow ? asOneLine(cells) : line);
    at = isRow ? after : at + 1;
  }
  return rows;
}

const isNear = (row: PdfLine | undefined, line: PdfLine) =>
  row?.isRow === true && Math.abs(line.position - row.position) < ROW_GAP * row.size;

/** The cells of the row that begins with a line, each with its lines; only the first one when there is no row. */
function rowAt(lines: readonly PdfLine[], at: number): PdfLine[][] {
  const first = cellAt(lines, at);
  const [line] = first;
  if (!line) return [];
  const edge = line.secondCell ?? Math.max(...first.map(({ end }) => end));
  const cells = [first];
  let next = at + first.length;
  while (cells.length < MOST_CELLS) {
    const cell = cellAt(lines, next);
    const [begin] = cell;
    if (!begin || begin.start <= edge - SAME_PLACE * line.size || !isBeside(cell, cells.flat(), line.isRow)) break;
    // A row of its own, further to the right.
    if (line.isRow && begin.isRow && begin.position > extentOf(cells.flat())[1]) break;
    const isRest = line.isRow && Math.abs(begin.start - edge) < SAME_PLACE * line.size;
    if (isRest && begin.position > line.position) cells.push([...(cells.pop() ?? []), ...cell]);
    else cells.push(cell);
    next += cell.length;
  }
  const others = cells.flat().slice(first.length);
  const isVerse = others.length > VERSE_LINES && others.every(({ text }) => /^\P{L}*\p{Lu}/u.test(text));
  return isVerse ? [first] : cells;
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

function asOneLine(cells: PdfLine[][]): PdfLine {
  const lines = cells.flat();
  const texts = cells.map((cell) => cell.map(({ text }) => text));
  return {
    ...(lines[0] as PdfLine),
    text: texts.flat().join(" "),
    cells: texts,
    isRow: true,
    start: Math.min(...lines.map(({ start }) => start)),
    end: Math.max(...lines.map(({ end }) => end)),
    position: extentOf(lines)[1],
    height: Math.min(...lines.map(({ height }) => height)),
  };
}

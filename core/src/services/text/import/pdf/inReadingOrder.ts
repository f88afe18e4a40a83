import type { PdfLine } from "./pdfLine.ts";

/** A line begins a new column if it stands above the one before by more than so many heights of a letter. */
const COLUMN_JUMP = 2;
/** It begins a new piece also if it stands below by more than this. */
const PIECE_GAP = 3;
/** A page with more pieces is a map or a drawing, whose words have no order. */
const MOST_PIECES = 3000;

/** The lines column by column, as they were drawn. A new one begins where the text goes back up. */
export function columnsOf<Line extends PdfLine>(
  lines: readonly Line[],
  widestGap = Number.POSITIVE_INFINITY,
): Line[][] {
  const columns: Line[][] = [];
  for (const [at, line] of lines.entries()) {
    const step = (line.position - (lines[at - 1]?.position ?? Number.NaN)) / line.size;
    if (!(step >= -COLUMN_JUMP && step <= widestGap)) columns.push([]);
    columns.at(-1)?.push(line);
  }
  return columns;
}

type Box = ReturnType<typeof boxOf>;

/** Some programs draw a page piece by piece in any order. What stands above a piece in the same column is read first. */
export function inReadingOrder(lines: readonly PdfLine[]): PdfLine[] {
  const drawn = columnsOf(lines, PIECE_GAP);
  if (drawn.length > MOST_PIECES) return [...lines];
  const pieces: { lines: PdfLine[]; box: Box }[] = [];
  for (const piece of drawn) {
    const box = boxOf(piece);
    const below = pieces.findIndex((other) => isBelow(other.box, box));
    pieces.splice(below < 0 ? pieces.length : below, 0, { lines: piece, box });
  }
  return pieces.flatMap((piece) => piece.lines);
}

function isBelow(box: Box, above: Box): boolean {
  return box.top > above.bottom && box.start < above.end && above.start < box.end;
}

function boxOf(lines: readonly PdfLine[]) {
  return {
    start: lines.reduce((least, { start }) => Math.min(least, start), Number.POSITIVE_INFINITY),
    end: lines.reduce((most, { end }) => Math.max(most, end), Number.NEGATIVE_INFINITY),
    top: lines[0]?.position ?? 0,
    bottom: lines.at(-1)?.position ?? 0,
  };
}

import type { PdfLine } from "./pdfLines.ts";

/** Heads of left and right pages may differ. */
const NEIGHBOURS = [-1, 1, -2, 2];
/** A head may have several lines. */
const MOST_LINES = 3;
/** What is set larger than the text is a title, though "Chapter 2" may stand where "Chapter 1" stood. */
const TITLE_SIZE = 1.15;
const NUMBERS = /\d+|\b[ivxlc]+\b/gi;

/** The pages without the lines above and below their text: what stands at the same place on a neighbouring page. */
export function withoutRunningHeads(pages: readonly PdfLine[][]): PdfLine[][] {
  const textSize = median(pages.flatMap((lines) => lines.map(({ size }) => size)));
  let remaining = pages.map((lines) => [...lines]);
  for (let round = 0; round < MOST_LINES; round += 1) {
    for (const edge of [topLine, bottomLine]) {
      const edges = remaining.map(edge);
      remaining = remaining.map((lines, page) => {
        const line = edges[page];
        if (!line || line.size > TITLE_SIZE * textSize) return lines;
        const recurs = NEIGHBOURS.some((distance) => isSameHead(line, edges[page + distance], distance));
        return recurs ? lines.filter((other) => other !== line) : lines;
      });
    }
  }
  return remaining;
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1] ?? 0;

const topLine = (lines: readonly PdfLine[]) =>
  lines.reduce<PdfLine | undefined>((top, line) => (top && top.height <= line.height ? top : line), undefined);
const bottomLine = (lines: readonly PdfLine[]) =>
  lines.reduce<PdfLine | undefined>(
    (bottom, line) => (bottom && bottom.height >= line.height ? bottom : line),
    undefined,
  );

function isSameHead(line: PdfLine, other: PdfLine | undefined, distance: number): boolean {
  if (!other) return false;
  const shown = withoutNumbers(line);
  const isSame = shown === withoutNumbers(other);
  // A page number may stand right below a short page.
  if (Math.abs(line.height - other.height) > line.size / 2) return isSame && shown === "#";
  return isSame || pageNumberOf(line) + distance === pageNumberOf(other);
}

const withoutNumbers = ({ text }: PdfLine) => text.replace(NUMBERS, "#");

/** At either end of the line, beside the title of the chapter; not a number when there is none. */
function pageNumberOf({ text }: PdfLine): number {
  return Number(/^\d+(?=\s|$)|(?<=\s)\d+$/.exec(text)?.[0]);
}

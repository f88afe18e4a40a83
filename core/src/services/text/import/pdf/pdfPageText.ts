import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api";
import { CJK } from "#core/base/language/cjk.ts";
import { foldVerticalPunctuation } from "./foldVerticalPunctuation.ts";

/** A line as it stands on the page, measured along the writing direction; `position` grows from line to line. */
interface Line {
  text: string;
  start: number;
  end: number;
  position: number;
  size: number;
}

/** Much of this is a matter of taste in typesetting: the factors are multiples of the height of the letters. */
const INDENT_FACTOR = 0.8;
const SHORT_LINE_FACTOR = 2;
const SIZE_CHANGE = 0.15;
const WIDE_SPACING = 1.4;
const EDGE_QUANTILE = 0.1;

const SENTENCE_END = /[.!?…:;。！？：；]["'»”’)\]」』）]*$/;
const HYPHEN_END = /\p{L}[-\u00AD]$/u;
const LOWER_START = /^\p{Ll}/u;
const CJK_END = new RegExp(`[${CJK}]$`);
const CJK_START = new RegExp(`^[${CJK}]`);
const BLANK_IN_CJK = new RegExp(`(?<=[${CJK}]) (?=[${CJK}])`, "g");

/** The text of a page, its lines joined to paragraphs, which are parted by blank lines. */
export function pdfPageText({ items }: TextContent): string {
  const lines = linesOf(asColumns(items.filter((item): item is TextItem => "str" in item)));
  const left = quantile(lines, ({ start }) => start, EDGE_QUANTILE);
  const right = quantile(lines, ({ end }) => end, 1 - EDGE_QUANTILE);
  const spacing = quantile(lines.slice(1), ({ position }, at) => position - (lines[at]?.position ?? 0), 0.5);
  const isIndented = ({ start, size }: Line) => start > left + INDENT_FACTOR * size;

  const beginsParagraph = (line: Line, before: Line) => {
    const endedSentence = SENTENCE_END.test(before.text);
    const step = line.position - before.position;
    return (
      step > WIDE_SPACING * spacing ||
      Math.abs(line.size - before.size) > SIZE_CHANGE * before.size ||
      (isIndented(line) && (endedSentence || !isIndented(before))) ||
      (endedSentence && before.end < right - SHORT_LINE_FACTOR * before.size)
    );
  };

  let text = "";
  for (const [at, line] of lines.entries()) {
    const before = lines[at - 1];
    if (!before) text = line.text;
    else text = beginsParagraph(line, before) ? `${text}\n\n${line.text}` : joinLine(text, line.text);
  }
  return text;
}

/**
 * Some programs set vertical text character by character, each below the last, which the PDF reader takes for lines of
 * one character. Such a page is told anew, column by column.
 */
function asColumns(items: TextItem[]): TextItem[] {
  const glyphs = items.filter(({ str }) => str.trim() !== "");
  const isBelow = (item: TextItem, before: TextItem | undefined) => {
    const [right = 0, down = 0] = [4, 5].map((at) => item.transform[at] - before?.transform[at]);
    return Math.abs(right) < item.height / 2 && down < 0 && down > -2 * item.height;
  };
  const stacked = glyphs.filter((item, at) => item.str.length === 1 && isBelow(item, glyphs[at - 1]));
  if (stacked.length < glyphs.length / 2) return items;
  return glyphs.map((item, at) => {
    const next = glyphs[at + 1];
    return { ...item, dir: "ttb", width: item.height, height: item.width, hasEOL: !next || !isBelow(next, item) };
  });
}

function linesOf(items: readonly TextItem[]): Line[] {
  const lines: Line[] = [];
  let parts: TextItem[] = [];
  for (const [at, item] of items.entries()) {
    parts.push(item);
    if (!item.hasEOL && at < items.length - 1) continue;
    const source = parts.map(({ str }) => str).join("");
    const text = foldVerticalPunctuation(source).replace(/\s+/g, " ").replace(BLANK_IN_CJK, "").trim();
    if (text !== "") lines.push({ text, ...measure(parts.filter(({ str }) => str.trim() !== "")) });
    parts = [];
  }
  return lines;
}

function measure(parts: readonly TextItem[]): Omit<Line, "text"> {
  const boxes = parts.map(({ transform, width, height, dir, str }) => {
    const [, , , , x = 0, y = 0] = transform as number[];
    // Columns of Chinese and Japanese run downwards, from right to left.
    return dir === "ttb"
      ? { start: -y, end: -y + height, position: -x, size: width, length: str.length }
      : { start: x, end: x + width, position: -y, size: height, length: str.length };
  });
  // Notes and initials are set in other sizes than the line they stand in.
  const { position, size } = boxes.reduce((longest, box) => (box.length > longest.length ? box : longest));
  return {
    position,
    size,
    start: Math.min(...boxes.map(({ start }) => start)),
    end: Math.max(...boxes.map(({ end }) => end)),
  };
}

function joinLine(text: string, line: string): string {
  if (HYPHEN_END.test(text.slice(-3)) && LOWER_START.test(line)) return text.slice(0, -1) + line;
  return CJK_END.test(text) && CJK_START.test(line) ? text + line : `${text} ${line}`;
}

function quantile(lines: readonly Line[], measureLine: (line: Line, at: number) => number, share: number): number {
  const values = lines.map(measureLine).sort((a, b) => a - b);
  return values[Math.floor(share * (values.length - 1))] ?? 0;
}

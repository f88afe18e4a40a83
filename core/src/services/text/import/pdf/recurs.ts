import { beginsLikeChapter } from "../../chapters/headings.ts";
import { isChapterLabel } from "../chapterStart.ts";
import type { PdfLine } from "./pdfLine.ts";

/** The first or the last line of a page. */
export interface EdgeLine {
  line: PdfLine;
  page: number;
  isTop: boolean;
}

/** "CHAPTER 2. SHIPS 2.3. MASTS": the one half stays where the other one changes. */
const SHARED_LETTERS = 10;

const NUMBER = /(\d+|\b[ivxlc]+\b)/i;
/** "12 See page 30." */
const NOTE = /\p{L}.*\.$/u;
const ROMAN_ALONE = /^[IVXLC]+\.?$/;

/** Whether another page has the same line again, with the number of that page or with a half that has changed. */
export function recurs(edge: EdgeLine, other: EdgeLine): boolean {
  const isSame = isSameLine(edge, other);
  if (isSame !== undefined) return isSame;
  const otherNumbers = pageNumbersOf(other);
  const isNumbered = pageNumbersOf(edge).some(({ shift, isLast }) =>
    // Notes and chapters count as well, but at the beginning of the line.
    otherNumbers.some((number) => number.shift === shift && (number.isLast || isLast)),
  );
  const [text, otherText] = [edge.line.text, other.line.text];
  return isNumbered || (edge.isTop && (sharesBeginning(text, otherText) || sharesEnd(text, otherText)));
}

/** Whether two pages have the same line but for their number. Undefined where more than that differs. */
export function isSameLine(edge: EdgeLine, other: EdgeLine): boolean | undefined {
  const [text, otherText] = [edge.line.text, other.line.text];
  if (text === otherText) return /[\p{L}\p{N}]/u.test(text);
  const otherParts = otherText.split(NUMBER);
  const parts = text.split(NUMBER);
  const countsPages =
    parts.length === otherParts.length &&
    parts.every((part, at) => {
      const otherPart = otherParts[at] ?? "";
      return part === otherPart || (at % 2 === 1 && numberOf(otherPart) - numberOf(part) === other.page - edge.page);
    });
  // Chapters may be as short as a page.
  const isTitle = edge.isTop && isChapterLabel(text) && (ROMAN_ALONE.test(text) || beginsLikeChapter(text));
  return countsPages ? !isTitle && !NOTE.test(text) : undefined;
}

const sharesEnd = (text: string, other: string) => sharesBeginning(reversed(text), reversed(other));
const reversed = (text: string) => [...text].reverse().join("");

function sharesBeginning(text: string, other: string): boolean {
  const beginningOf = (line: string) => line.replace(/^\P{L}+/u, "").slice(0, SHARED_LETTERS);
  const beginning = beginningOf(text);
  return beginning.length === SHARED_LETTERS && beginning === beginningOf(other);
}

/** What may be the number of the page, at either end of a line, and by how much it is ahead of the page. */
export function pageNumbersOf({ line, page }: EdgeLine): { shift: number; isLast: boolean }[] {
  const first = /^[^\p{L}\p{N}]*(\d+|[ivxlc]+)(?![\p{L}\p{N}])/iu.exec(line.text)?.[1];
  const last = /(?<![\p{L}\p{N}])(\d+|[ivxlc]+)[^\p{L}\p{N}.]*$/iu.exec(line.text)?.[1];
  return [first, last].flatMap((number, at) => (number ? [{ shift: numberOf(number) - page, isLast: at === 1 }] : []));
}

const ROMAN_DIGITS: Record<string, number> = { i: 1, v: 5, x: 10, l: 50, c: 100 };

function numberOf(number: string): number {
  if (/^\d/.test(number)) return Number(number);
  const values = [...number.toLowerCase()].map((digit) => ROMAN_DIGITS[digit] ?? Number.NaN);
  return values.reduce((sum, value, at) => sum + (value < (values[at + 1] ?? 0) ? -value : value), 0);
}

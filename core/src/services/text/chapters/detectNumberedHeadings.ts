import type { Line, LineIndex } from "./lineIndex.ts";

/** Numbers indented less than this, but indented, are part of the text; a centred heading is further in. */
const MAX_NUMBER_INDENT = 20;
const MIN_INCREASING_SHARE = 0.85;
/** Page numbers left in the text often stand within a sentence, chapter numbers never. */
const MAX_INTERRUPTING_SHARE = 0.1;

const ROMAN_VALUES: Record<string, number> = { I: 1, V: 5, X: 10, L: 50, C: 100, D: 500, M: 1000 };
const CJK_DIGITS = "一二三四五六七八九十";

/** Lines that hold nothing but a chapter number, when these count upwards through the text. */
export function detectNumberedHeadings({ lines, inTocBlock }: LineIndex): Line[] {
  const found: Line[] = [];
  const numbers: number[] = [];
  let interrupting = 0;
  for (const [at, line] of lines.entries()) {
    const number = parseHeadingNumber(line.text);
    if (number === null || inTocBlock(line)) continue;
    const isCentredOrFlush = line.indent === 0 || line.indent >= MAX_NUMBER_INDENT;
    if (!isCentredOrFlush && !CJK_DIGITS.includes(line.text.charAt(0))) continue;
    if (/^\p{Ll}/u.test(nextText(lines, at))) interrupting += 1;
    found.push(line);
    numbers.push(number);
  }
  return isMostlyIncreasing(numbers) && interrupting <= found.length * MAX_INTERRUPTING_SHARE ? found : [];
}

function nextText(lines: readonly Line[], from: number): string {
  let at = from + 1;
  while (lines[at]?.text === "") at += 1;
  return lines[at]?.text ?? "";
}

function parseHeadingNumber(text: string): number | null {
  const number = /^(.{1,6}?)\.*$/.exec(text)?.[1] ?? "";
  if (/^\d{1,3}$/.test(number)) return Number(number);
  if (/^[IVXLCDM]{1,6}$/.test(number)) return romanValue(number);
  return cjkNumeralValue(number);
}

function romanValue(numeral: string): number {
  const values = Array.from(numeral, (letter) => ROMAN_VALUES[letter] ?? 0);
  return values.reduce((sum, value, at) => (value < (values[at + 1] ?? 0) ? sum - value : sum + value), 0);
}

/** Values up to 99: 七, 十二, 二十, 二十三. */
function cjkNumeralValue(numeral: string): number | null {
  const parts = /^([一二三四五六七八九])?(十)?([一二三四五六七八九])?$/.exec(numeral);
  if (!numeral || !parts) return null;
  const [, before, ten, after] = parts;
  const digit = (character: string | undefined) => CJK_DIGITS.indexOf(character ?? "") + 1;
  if (!ten) return after ? null : digit(before);
  return (before ? digit(before) : 1) * 10 + (after ? digit(after) : 0);
}

function isMostlyIncreasing(numbers: readonly number[]): boolean {
  const steps = numbers.length - 1;
  if (steps < 1) return true;
  const rising = numbers.filter((number, at) => at > 0 && number >= (numbers[at - 1] ?? 0)).length;
  return rising / steps >= MIN_INCREASING_SHARE;
}

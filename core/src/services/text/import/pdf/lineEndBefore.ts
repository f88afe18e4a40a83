import { HYPHEN_END } from "../../brokenWords.ts";
import { CJK_END, CJK_START, LOWER_START, SENTENCE_END } from "../../lineText.ts";
import { isChapterLabel } from "../chapterStart.ts";
import { type BookStyle, isSmall, SAME_SIZE } from "./bookStyle.ts";
import { endsLineOfListing } from "./listings.ts";
import { FLUSH_FACTOR, INDENT_FACTOR, isFirstLine, type PlacedLine, SAME_INDENT } from "./placeInColumns.ts";

/** Much of this is a matter of taste in typesetting: the factors are multiples of the height of the letters. */
const SHORT_LINE_FACTOR = 2;
const SIZE_CHANGE = 0.15;
/** At the end of a line that wasn't stretched among others that were. */
const LEAST_ROOM = 0.6;
const WIDE_SPACING = 1.4;
/** With more room than this no word had to be broken, not even in a narrow note. */
const LONGEST_SYLLABLE = 10;
/** The number of a chapter stands well above its title. */
const LABEL_SPACING = 8;

export const PARAGRAPH_BREAK = "\n\n";
export const LINE_BREAK = "\n";
export const SOFT = "";

/** "She said:—" */
const BEFORE_SPEECH = /:\s?(?:--?|[–—])$/;
/** "If you don’t—" */
const BROKEN_OFF = /[–—]["'\p{Pe}\p{Pf}\p{Pi}]*$/u;
export const SPEECH_START = /^["'\p{Pi}\p{Pf}„‚「『—–-]/u;
const CAPITAL_START = /^["'\p{Pi}\p{Pf}„‚—–-]*\p{Lu}/u;
const ADDRESS_END = /:\/\/\S*$/;
const BULLET = /^[•◦▪▫‣∙●○■□➢✓]/;
const RAISED_START = /^[⁰¹²³⁴-⁹]/;
const NOTE_LABEL = /^(?:[⁰¹²³⁴-⁹]{1,3}|\d{1,3}(?=\.?\s))/u;
const SECTION_NUMBER = /^(?:\d+\.){2,}\d/;
const LIST_LABEL = /^(?:[-–—*·]|\(?(?:\d{1,3}|[a-z]|[ivx]+)[.)]|[a-z\d]{1,3}(?:\.\d+)+\.?)\s/i;
/**
 * The end of a line in a printed table of contents or an index: dots as far as the number of the page. An author's own, of
 * which some put four and more, stand close together, and words follow them.
 */
export const LEADERS =
  /(?:\s?[.·…]){4,}\s*(?=\p{Lu}?[.-]?\p{N}[\p{N}.,–-]{0,5}$)|(?:\s?[.·…]){6,}\s*(?=[ivxlc]{1,6}$)|(?:\s[.·…]){6,}\s*(?=\S{1,6}$)/u;
const LONGEST_LINE = 300;
/** Beside another one. */
const FEWEST_FLUSH = 2;

/** What the end of the line before means: a new paragraph, a line of its own as in verse, or nothing. */
export function lineEndBefore(
  line: PlacedLine,
  next: PlacedLine | undefined,
  { isSetInLines, lines: paragraph }: { isSetInLines: boolean; lines: readonly PlacedLine[] },
  style: BookStyle,
): string {
  const [first = line, before = first] = [paragraph[0], paragraph.at(-1)];
  const { size } = before;
  const isCut = line.page > before.page && !SENTENCE_END.test(before.text);
  if ((before.cells && line.cells) || ((before.cells || line.cells) && !isCut)) return PARAGRAPH_BREAK;
  const isTitle = Math.min(line.size, size) > (1 + SIZE_CHANGE) * style.size;
  const step = line.page === before.page ? line.position - before.position : 0;
  if (step > 0 && step < LABEL_SPACING * line.size && line.size > (1 + SIZE_CHANGE) * style.size) {
    if (isChapterLabel(before.text)) return LINE_BREAK;
    const [isFirst, isSecond] = [1, 2].map((count) => paragraph.length === count && paragraph.every(isInCapitals));
    if (isFirst && isInCapitals(line) && next && next.size === line.size) return SOFT;
    if (isSecond && first.size < size) return LINE_BREAK;
  }
  if (Math.abs(line.size - size) > SIZE_CHANGE * size) return PARAGRAPH_BREAK;
  // A title that is hardly larger than the text.
  const isLarge = (one: PlacedLine) => one.size > (1 + SAME_SIZE) * style.size;
  if (isLarge(line) && !isLarge(before) && SENTENCE_END.test(before.text)) return PARAGRAPH_BREAK;
  // After the notes of the page before.
  if (line.page > before.page && isSmall(before, style) && !isSmall(line, style)) return PARAGRAPH_BREAK;
  if (step > WIDE_SPACING * (style.spacings[line.page] ?? 0) * Math.max(1, size / style.size)) return PARAGRAPH_BREAK;
  if (hasLeaders(before) || BULLET.test(line.text)) return PARAGRAPH_BREAK;
  // Titles are cut where it looks best.
  if (isTitle) return LIST_LABEL.test(line.text) || line.page !== before.page ? PARAGRAPH_BREAK : SOFT;

  if (!LIST_LABEL.test(line.text) && endsLineOfListing(before, line, style.listings)) return LINE_BREAK;
  if (before.isVerse && line.isVerse) return LOWER_START.test(line.text) ? SOFT : LINE_BREAK;
  const breaksWord = HYPHEN_END.test(before.text) && before.room < LONGEST_SYLLABLE * size;
  if (breaksWord && LOWER_START.test(line.text)) return SOFT;
  if (before.isRow && line.isRow) return LIST_LABEL.test(line.text) ? PARAGRAPH_BREAK : LINE_BREAK;
  // The last entry of the contents.
  if (before.isRow && line.page > before.page && /\d$/.test(before.text)) return PARAGRAPH_BREAK;

  if (isSmall(line, style) && isNextNote(line, before, first)) {
    const isNote = RAISED_START.test(line.text) || Math.abs(line.indent - before.indent) > SAME_INDENT * size;
    return isNote || SENTENCE_END.test(before.text) ? PARAGRAPH_BREAK : LINE_BREAK;
  }
  const byIndent = lineEndByIndent(line, before, style, paragraph.length === 1);
  if (byIndent !== undefined) return byIndent;
  const endedSentence = SENTENCE_END.test(before.text) || BEFORE_SPEECH.test(before.text);
  const shift = line.indent - before.indent;
  const isShifted = Math.abs(shift) > INDENT_FACTOR * size;
  const isOnMargin = paragraph.length === 1 && shift < 0;
  if (LIST_LABEL.test(line.text) && (endedSentence || (isShifted && !isOnMargin) || hasLeaders(line))) {
    return PARAGRAPH_BREAK;
  }
  // Where lines aren't stretched, two of verse may end alike by chance.
  const around = [paragraph.at(-2), line, ...(before.isJustified ? [] : [paragraph.at(-3), next])];
  if (stoppedShort(before, line, around, endedSentence, style)) {
    const isVerse = isSetInLines || (!endedSentence && line.page === before.page);
    const goesOn = isVerse && !LIST_LABEL.test(line.text) && line.room > SHORT_LINE_FACTOR * size;
    return goesOn ? LINE_BREAK : PARAGRAPH_BREAK;
  }
  if (!isShifted) {
    // Two first lines: the second one's paragraph goes on at the margin.
    const isFirst = isFirstLine(line, next) || (before.indent > INDENT_FACTOR * size && SPEECH_START.test(line.text));
    return paragraph.length === 1 && endedSentence && isFirst ? PARAGRAPH_BREAK : SOFT;
  }
  // The first line of a paragraph may stand out to either side, and the second one goes back.
  const isListed = BULLET.test(first.text) || LIST_LABEL.test(first.text);
  const isNote = isSmall(line, style) && NOTE_LABEL.test(first.text);
  if (paragraph.length === 1) return endedSentence && !isNote && shift > 0 !== isListed ? PARAGRAPH_BREAK : SOFT;
  const standsOut = next?.page === line.page && (line.indent - next.indent) * Math.sign(shift) > INDENT_FACTOR * size;
  return endedSentence || standsOut ? PARAGRAPH_BREAK : SOFT;
}

/** "5 In the first edition", below "4 Ibid." or the rest of that; also the lines of a program with their numbers. */
function isNextNote({ text }: PlacedLine, ...above: PlacedLine[]): boolean {
  const numberOf = (line: string) => Number(NOTE_LABEL.exec(line)?.[0].normalize("NFKC"));
  return above.some((line) => numberOf(text) === numberOf(line.text) + 1);
}

/** What the first lines of paragraphs tell in a book that indents them all alike. */
function lineEndByIndent(
  line: PlacedLine,
  before: PlacedLine,
  style: BookStyle,
  isSecondLine: boolean,
): string | undefined {
  if (style.indent === undefined) return undefined;
  const isAt = (place: number, { indent }: PlacedLine) => Math.abs(indent - place) < SAME_INDENT * before.size;
  const firstIndent = style.indent * before.size;
  const wasFirst = isAt(firstIndent, before);
  if (isAt(firstIndent, line)) {
    const brokeOff = BROKEN_OFF.test(before.text);
    const isNext = wasFirst ? isSecondLine && (brokeOff || SENTENCE_END.test(before.text)) : brokeOff;
    return isNext ? PARAGRAPH_BREAK : undefined;
  }
  // "M. Leroux" and a dash within a sentence are no items of a list.
  const goesOn = isAt(0, line) && (wasFirst || isAt(0, before)) && before.room < SHORT_LINE_FACTOR * before.size;
  const isEntry = LIST_LABEL.test(line.text) && (/\d$/.test(before.text) || SECTION_NUMBER.test(line.text));
  return goesOn && !isEntry ? SOFT : undefined;
}

/** "CHAPTER", and "ONE" below it. */
const isInCapitals = ({ text }: PlacedLine) => /^\p{Lu}{2,}(?:[ -]\p{Lu}{2,})?$/u.test(text);

export const hasLeaders = ({ text }: PlacedLine) => text.length < LONGEST_LINE && LEADERS.test(text);

/** Whether there was room for the next word, or the line was ended by its author all the same. */
function stoppedShort(
  before: PlacedLine,
  line: PlacedLine,
  neighbours: readonly (PlacedLine | undefined)[],
  endedSentence: boolean,
  style: BookStyle,
): boolean {
  const [word = ""] = CJK_START.test(line.text) ? [line.text.slice(0, 2)] : line.text.split(" ", 1);
  const unitWidth = (line.end - line.start) / line.text.length;
  const needed = (word.length + 1) * unitWidth + (endedSentence ? 0 : SHORT_LINE_FACTOR * before.size);
  if (before.room <= needed && !isUnstretched(before, line, style)) return false;
  // Text beside a picture has an edge of its own.
  const near = neighbours.filter(
    (other) => other && Math.abs(other.start - before.start) < SHORT_LINE_FACTOR * before.size,
  );
  const flush = near.filter(
    (other) => other?.text !== before.text && Math.abs((other?.end ?? 0) - before.end) < FLUSH_FACTOR * before.size,
  );
  return before.isRow || flush.length < Math.min(before.isJustified ? 1 : FEWEST_FLUSH, near.length || 1);
}

/** Among lines that fill the column, only the last one of a paragraph doesn't, and verse, of which the next is short, too. */
function isUnstretched(before: PlacedLine, line: PlacedLine, style: BookStyle): boolean {
  const { size, room } = before;
  const isWide = CJK_END.test(before.text) || CJK_START.test(line.text);
  const isAddress = ADDRESS_END.test(before.text);
  if (!before.isJustified || isWide || isAddress || isSmall(before, style) || hasLeaders(line)) return false;
  // A quotation stands in on both sides.
  const isQuotation = [before, line].some(
    ({ indent }) => indent > INDENT_FACTOR * size && Math.abs(room - indent) < SAME_INDENT * size,
  );
  const isNextShort = line.room > LEAST_ROOM * size || CAPITAL_START.test(line.text);
  return room > LEAST_ROOM * size && !isQuotation && isNextShort;
}

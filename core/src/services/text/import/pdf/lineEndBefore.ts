import { HYPHEN_END } from "../../brokenWords.ts";
import { CJK_START, LOWER_START, SENTENCE_END } from "../../lineText.ts";
import { isChapterLabel } from "../chapterStart.ts";
import { type BookStyle, isSmall } from "./bookStyle.ts";
import { endsLineOfListing } from "./listings.ts";
import { FLUSH_FACTOR, INDENT_FACTOR, isFirstLine, type PlacedLine, SAME_INDENT } from "./placeInColumns.ts";

export const PARAGRAPH_BREAK = "\n\n";
export const LINE_BREAK = "\n";
export const SOFT = "";

/** "She said:—" */
const BEFORE_SPEECH = /:\s?(?:--?|[–—])$/;
export const SPEECH_START = /^["'\p{Pi}\p{Pf}„‚「『—–-]/u;
const ENDS_OPEN = /[\p{L}\p{N},]$/u;
const ENDS_WITH_MARK = /[^\p{L}\p{Nd},\u00AD\u2010-]$/u;
const BEGINS_LARGE = /^\P{L}*\p{Lu}/u;
/** "• a lamp", "2. Close it.", "(b) the oil", "3.1 Storms" */
const ITEM = /^(?:[•◦▪▫‣∙●○■□➢✓]|(?:[-–—*·]|\(?(?:\d{1,3}|[a-z]|[ivx]+)[.)]|[a-z\d]{1,3}(?:\.\d+)+\.?)\s)/;
/** "⁵ In the first edition", "5 Ibid." */
const NUMBER = /^(?:[⁰¹²³⁴-⁹]{1,3}|\d{1,3}(?=\.?\s))/u;
/** "CHAPTER", and "ONE" below it. */
const IN_CAPITALS = /^\p{Lu}{2,}(?:[ -]\p{Lu}{2,})?$/u;
/**
 * The end of a line in a printed table of contents or an index: dots as far as the number of the page. An author's own, of
 * which some put four and more, stand close together, and words follow them.
 */
export const LEADERS =
  /(?:\s?[.·…]){4,}\s*(?=\p{Lu}?[.-]?\p{N}[\p{N}.,–-]{0,5}$)|(?:\s?[.·…]){6,}\s*(?=[ivxlc]{1,6}$)|(?:\s[.·…]){6,}\s*(?=\S{1,6}$)/u;
const LONGEST_LINE = 300;

/** A title is set in letters that are larger than those of the text by this factor. */
const TITLE_SIZE = 1.15;
/** Letters that differ by more are meant to. The longest words of two lines may be a little larger by chance. */
const OTHER_SIZE = 0.07;
/** The number of a chapter stands above its title by at most so many heights of a letter. */
const LABEL_SPACING = 8;
/** Lines that are so many times as far from one another as usual have been set apart. */
const WIDE_SPACING = 1.4;
/** A line that lacks more than this many heights of a letter hasn't been stretched to the width of its column. */
const LEAST_ROOM = 0.6;

/** The end of a line, between `before` and `line`. All lengths are in heights of a letter. */
interface Place {
  before: PlacedLine;
  line: PlacedLine;
  style: BookStyle;
  endsSentence: boolean;
  /** How much room would have been left if the next word had stood in the line before, too. */
  free: number;
  /** Whether the line before ends where those around it do. */
  isFlush: boolean;
  /** Whether the line before doesn't fill its column, though most do. */
  isUnstretched: boolean;
  isOfOtherSize: boolean;
  /** Whether more room lies between the lines than between most of the page. */
  isApart: boolean;
  /** How much further in the line begins than the one before. */
  shift: number;
  /** Whether it begins where the first lines of paragraphs do. */
  isIndented: boolean;
  /** Whether it has the number that follows that of the note above it. */
  isNextNote: boolean;
  /** Whether the line before is the only one of its paragraph so far. */
  isSecond: boolean;
  /** Whether a line of the paragraph was ended by its author before. */
  isSetInLines: boolean;
}

/**
 * What tells how the end of a printed line is meant. A paragraph goes on there if the first weights add up to more than 0.
 * Otherwise it ends there if the second ones do, and if not, only a line of verse, of a program or of a table ends.
 *
 * The weights were fitted to the line ends of 390 manuals, papers and novels, of which 80 were printed from a known text.
 */
const CLUES: readonly [goesOn: number, endsParagraph: number, holds: (place: Place) => boolean][] = [
  [+5, +0, () => true],
  [-4, +0, ({ free }) => free > 0],
  [-6, +3, ({ free }) => free > 2],
  [+5, +1, ({ isFlush }) => isFlush],
  [-6, -1, ({ isUnstretched }) => isUnstretched],
  [-2, +1, ({ endsSentence }) => endsSentence],
  [+2, +1, ({ before, line }) => ENDS_OPEN.test(before.text) && beginsSmall(line)],
  [+6, +0, ({ before, line }) => HYPHEN_END.test(before.text) && beginsSmall(line)],
  [+1, +7, ({ line }) => SPEECH_START.test(line.text)],
  [-13, +15, ({ isApart }) => isApart],
  [-8, +13, ({ isOfOtherSize }) => isOfOtherSize],
  [-2, +5, ({ before, line }) => line.page > before.page],
  [-10, +1, ({ before, line, isIndented }) => isIndented && ENDS_WITH_MARK.test(before.text) && !beginsSmall(line)],
  [-1, -1, ({ line, style }) => style.indent !== undefined && Math.abs(line.indent) < SAME_INDENT * line.size],
  // Where all lines of an entry but the first stand in, the next one begins further out.
  [-8, +2, ({ endsSentence, isSecond, shift }) => endsSentence && !isSecond && shift < -INDENT_FACTOR],
  [-8, +12, ({ line }) => ITEM.test(line.text)],
  // The rest of an item stands below its first word.
  [+3, +0, ({ before, isSecond, shift }) => isSecond && shift > INDENT_FACTOR && ITEM.test(before.text)],
  [-7, +1, ({ isNextNote }) => isNextNote],
  [-14, +8, ({ before }) => hasLeaders(before)],
  [-7, +14, ({ before, line }) => Boolean(before.cells || line.cells)],
  [-11, -6, ({ before, line }) => before.isRow && line.isRow],
  [-3, +3, ({ before, line }) => before.isRow && !line.isRow],
  [-8, -6, ({ before, line, style }) => endsLineOfListing(before, line, style.listings)],
  [-8, -6, ({ before, line }) => before.isVerse && line.isVerse && !beginsSmall(line)],
  [-2, -2, ({ isSetInLines }) => isSetInLines],
  [+3, -7, (place) => place.free > 2 && hasRoom(place.line) && (place.isSetInLines || !place.endsSentence)],
];

const beginsSmall = ({ text }: PlacedLine): boolean => LOWER_START.test(text);
const hasRoom = ({ room, size }: PlacedLine): boolean => room > 2 * size;
export const hasLeaders = ({ text }: PlacedLine): boolean => text.length < LONGEST_LINE && LEADERS.test(text);

/** What the end of the line before `lines[at]` means: a new paragraph, a line of its own as in verse, or nothing. */
export function lineEndBefore(
  lines: readonly PlacedLine[],
  at: number,
  paragraph: { isSetInLines: boolean; lines: readonly PlacedLine[] },
  style: BookStyle,
): string {
  const place = placeOf(lines, at, paragraph, style);
  const inTitle = lineEndInTitle(place);
  if (inTitle !== undefined) return inTitle;
  let [goesOn, endsParagraph] = [0, 0];
  for (const [on, end, holds] of CLUES) {
    if (!holds(place)) continue;
    goesOn += on;
    endsParagraph += end;
  }
  if (goesOn > 0) return SOFT;
  return endsParagraph > 0 ? PARAGRAPH_BREAK : LINE_BREAK;
}

/** Titles are cut where it looks best, and the label of a chapter stands above its title. */
function lineEndInTitle({ before, line, style, isOfOtherSize }: Place): string | undefined {
  const isTitle = ({ size }: PlacedLine) => size > TITLE_SIZE * style.size;
  const step = line.page === before.page ? line.position - before.position : 0;
  if (!isTitle(line) || step <= 0 || step > LABEL_SPACING * line.size) return undefined;
  if (isChapterLabel(before.text)) return LINE_BREAK;
  if (IN_CAPITALS.test(before.text) && IN_CAPITALS.test(line.text)) return isOfOtherSize ? SOFT : LINE_BREAK;
  return isTitle(before) && !isOfOtherSize && !ITEM.test(line.text) ? SOFT : PARAGRAPH_BREAK;
}

function placeOf(
  lines: readonly PlacedLine[],
  at: number,
  { isSetInLines, lines: paragraph }: { isSetInLines: boolean; lines: readonly PlacedLine[] },
  style: BookStyle,
): Place {
  const [above, next] = [lines[at - 2], lines[at + 1]];
  const [before, line] = [lines[at - 1], lines[at]] as [PlacedLine, PlacedLine];
  const { size, room, indent, isJustified } = before;
  const [first = before] = paragraph;
  const [word = ""] = CJK_START.test(line.text) ? [line.text.slice(0, 2)] : line.text.split(" ", 1);
  const needed = ((word.length + 1) * (line.end - line.start)) / line.text.length;
  // Text beside a picture has an edge of its own. Where lines aren't stretched, two may end alike by chance.
  const near = [above, line, ...(isJustified ? [] : [lines[at - 3], next])].filter(
    (other) => other && other.text !== before.text && Math.abs(other.start - before.start) < 2 * size,
  );
  const flush = near.filter((other) => other && Math.abs(other.end - before.end) < FLUSH_FACTOR * size);
  const spacing = (style.spacings[line.page] ?? 0) * Math.max(1, size / style.size);
  return {
    before,
    line,
    style,
    endsSentence: SENTENCE_END.test(before.text) || BEFORE_SPEECH.test(before.text),
    free: (room - needed) / size,
    isFlush: flush.length >= Math.min(isJustified ? 1 : 2, near.length || 1),
    // Only the last line of a paragraph is, and verse, of which the next one is, too. A quotation stands in on both sides.
    isUnstretched:
      isJustified &&
      !isSmall(before, style) &&
      room > LEAST_ROOM * size &&
      (line.room > LEAST_ROOM * size || BEGINS_LARGE.test(line.text)) &&
      Math.abs(room - indent) > SAME_INDENT * size,
    isOfOtherSize: Math.abs(line.size - size) > OTHER_SIZE * size,
    isApart: line.page === before.page && line.position - before.position > WIDE_SPACING * spacing,
    shift: (line.indent - indent) / size,
    isIndented:
      style.indent === undefined
        ? isFirstLine(line, next)
        : Math.abs(line.indent / line.size - style.indent) < SAME_INDENT,
    isNextNote: isSmall(line, style) && [before, first].some((other) => numberOf(line) === numberOf(other) + 1),
    isSecond: paragraph.length === 1,
    isSetInLines,
  };
}

const numberOf = ({ text }: PlacedLine): number => Number(NUMBER.exec(text)?.[0].normalize("NFKC"));

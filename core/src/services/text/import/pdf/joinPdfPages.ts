import { type BookWords, HYPHEN_END, joinBrokenWord } from "../../brokenWords.ts";
import { CJK_END, CJK_START, LOWER_START, SENTENCE_END } from "../../lineText.ts";
import { type BookStyle, bookStyle, isSmall, SAME_SIZE } from "./bookStyle.ts";
import { foldDoors } from "./foldForms.ts";
import {
  hasLeaders,
  LEADERS,
  LINE_BREAK,
  lineEndBefore,
  PARAGRAPH_BREAK,
  SOFT,
  SPEECH_START,
} from "./lineEndBefore.ts";
import type { PdfLine } from "./pdfLine.ts";
import { type PlacedLine, placeInColumns } from "./placeInColumns.ts";
import { BETWEEN_CELLS } from "./tableRows.ts";

interface Paragraph {
  /** All but the last line. To look at this one in the whole text would copy that for each line. */
  text: string;
  lastLine: string;
  isSetInLines: boolean;
  lines: PlacedLine[];
}

const newParagraph = (): Paragraph => ({ text: "", lastLine: "", isSetInLines: false, lines: [] });
const textOf = ({ text, lastLine }: Paragraph) => text + lastLine;

const DASH_END = /\S—$/;
const OPENING_DASH_END = /\s—$/;
const DASH_START = /^—(?!\s)/;
const CLOSING_START = /^[.,;:)]/;
const WITHIN_SENTENCE_END = /[^\p{STerm}…]$/u;
const NOTE_START = /^[⁰¹²³⁴-⁹\d*†‡§]/u;

/**
 * The lines of a document joined to paragraphs, which are parted by blank lines, and where in the text each page
 * begins.
 */
export function joinPdfPages(pages: readonly PdfLine[][]): { text: string; starts: number[] } {
  const lines = placeInColumns(pages);
  const style = bookStyle(lines, pages);
  /** Whether a line is so full that the rest of its paragraph follows, wherever that stands. */
  const goesOnAfter = (line: PlacedLine | undefined) =>
    line !== undefined &&
    line.room < line.size &&
    (style.hasIndents || line.isJustified || !SENTENCE_END.test(line.text));
  const starts: number[] = [];
  const paragraphs: string[] = [];
  let offset = 0;
  let open = newParagraph();
  /** The paragraph that the notes at the foot of a page cut in two. They follow once it has come to its end. */
  let interrupted: Paragraph | undefined;
  let notes: string[] = [];
  /** A note that goes on among those of the next page, and at which line. */
  let cutNote: { note: Paragraph; restAt: number } | undefined;

  const close = (...texts: string[]) => {
    paragraphs.push(...texts);
    offset += texts.reduce((length, text) => length + text.length + PARAGRAPH_BREAK.length, 0);
  };
  /** Whether a line belongs to the paragraph that the notes above it have interrupted. */
  const isRest = (line: PlacedLine, { lines: above, isSetInLines }: Paragraph) => {
    const last = above.at(-1);
    if (!last || LOWER_START.test(line.text)) return true;
    if (line.indent >= line.size / 2) return false;
    if (goesOnAfter(last)) return style.hasIndents || !SENTENCE_END.test(last.text) || !SPEECH_START.test(line.text);
    // "Die ersten" and "Kunden" where lines aren't stretched.
    const isProse = above.length > 1 && !isSetInLines && /^\p{Lu}/u.test(line.text);
    return isProse && !SENTENCE_END.test(last.text) && !hadRoomFor(line, last);
  };
  const endParagraph = (line: PlacedLine, at: number) => {
    const ended = open;
    const last = ended.lines.at(-1);
    const takenUp = cutNote?.restAt === at ? cutNote.note : undefined;
    if (takenUp) cutNote = undefined;
    const restAt = last && isSmall(last, style) ? restOverleaf(ended, lines, at, style) : undefined;
    if (restAt !== undefined) cutNote = { note: ended, restAt };
    else if (interrupted) notes.push(textOf(ended));
    if (!takenUp && interrupted && isRest(line, interrupted) && isElsewhere(line, interrupted)) {
      open = interrupted;
      interrupted = undefined;
      return;
    }
    const isCut =
      isOfSize(last, style.size) &&
      (!SENTENCE_END.test(ended.lastLine) || ended.lastLine.endsWith(":") || goesOnAfter(last));
    if (isSmall(line, style) && (interrupted || isCut)) {
      interrupted ??= ended;
    } else {
      close(...[interrupted ?? ended].filter((whole) => whole !== cutNote?.note).map(textOf), ...notes);
      interrupted = undefined;
      notes = [];
    }
    open = takenUp ?? newParagraph();
  };

  for (const [at, line] of lines.entries()) {
    const isFirst = open.lines.length === 0;
    const beginsNew = cutNote?.restAt === at;
    const lineEnd = beginsNew ? PARAGRAPH_BREAK : isFirst ? SOFT : lineEndBefore(lines, at, open, style);
    if (lineEnd === PARAGRAPH_BREAK) endParagraph(line, at);
    if (lineEnd === LINE_BREAK) open.isSetInLines = true;
    open.text +=
      lineEnd === LINE_BREAK
        ? open.lastLine + LINE_BREAK
        : openEnd(open.lastLine, line.text, style, style.losesHyphens && open.lines.at(-1)?.lostHyphen);
    open.lastLine = "";
    while (starts.length <= line.page) starts.push(offset + textOf(interrupted ?? open).length);
    // On pages of another width the dots would only fill lines.
    open.lastLine = hasLeaders(line) ? line.text.replace(LEADERS, " … ") : textOfLine(line, style);
    open.lines.push(line);
  }
  if (interrupted) close(textOf(interrupted), ...notes, textOf(open));
  else close(textOf(open), ...notes);
  while (starts.length < pages.length) starts.push(offset - PARAGRAPH_BREAK.length);
  return { text: foldDoors(paragraphs.join(PARAGRAPH_BREAK)), starts };
}

/**
 * The place of the line that a note goes on with which ends with its page, if any. `at` is that of the next line. The
 * notes overleaf stand at the foot as well, and the first one lacks a number.
 */
function restOverleaf(
  { lines: note, lastLine }: Paragraph,
  lines: readonly PlacedLine[],
  at: number,
  style: BookStyle,
): number | undefined {
  const [last, next] = [note.at(-1), lines[at]];
  if (!last || SENTENCE_END.test(lastLine) || next?.page !== last.page + 1) return undefined;
  let end = at;
  while (lines[end]?.page === next.page) end += 1;
  let foot = end;
  while (foot > at && isSmall(lines[foot - 1] as PlacedLine, style)) foot -= 1;
  const rest = lines[foot];
  if (foot === at || rest?.page !== next.page || NOTE_START.test(rest.text)) return undefined;
  return hadRoomFor(rest, last) ? undefined : foot;
}

/** Whether the first word of a line would have fitted at the end of the one before. */
function hadRoomFor({ text }: PlacedLine, before: PlacedLine): boolean {
  const [word = ""] = text.split(" ", 1);
  return before.room > ((word.length + 1) * (before.end - before.start)) / before.text.length + before.size;
}

const isOfSize = (line: PlacedLine | undefined, size: number) =>
  line !== undefined && Math.abs(line.size - size) <= SAME_SIZE * size;

/** Whether a line stands in another column than the one that a paragraph stopped in, or on another page. */
function isElsewhere(line: PlacedLine, { lines }: Paragraph): boolean {
  const last = lines.at(-1);
  return isOfSize(last, line.size) && last !== undefined && (line.page > last.page || line.position < last.position);
}

function textOfLine({ text, cells, initial }: PlacedLine, style: BookStyle): string {
  if (initial !== undefined) return withInitial(initial, text, style.words);
  const joined = cells?.map((lines) => lines.reduce((before, line) => openEnd(before, line, style) + line, ""));
  return joined?.join(BETWEEN_CELLS) ?? text;
}

/** "O" and "nce", but "A" and "man". */
function withInitial(initial: string, text: string, { counts }: BookWords): string {
  const [word = ""] = /^\p{L}+/u.exec(text.toLowerCase()) ?? [];
  const letter = initial.replace(/\P{L}/gu, "").toLowerCase();
  // The word here has been counted, too.
  const areWords = counts.has(letter) && (counts.get(word) ?? 0) > 1 && !counts.has(letter + word);
  return areWords ? `${initial} ${text}` : initial + text;
}

/** The last line of a paragraph, ready for the next one. */
function openEnd(before: string, line: string, style: BookStyle, lostHyphen = false): string {
  if (before === "" || (lostHyphen && LOWER_START.test(line))) return before;
  if (HYPHEN_END.test(before)) return joinBrokenWord(before, line, style.words);
  const isTight = hasTightDash(before, line, style) || (CJK_END.test(before) && CJK_START.test(line));
  return isTight ? before : `${before} `;
}

/** Whether no blank belongs between two lines, because of the dash at the end of the one or the start of the other. */
function hasTightDash(before: string, line: string, { hasTightDashes, hasOpeningDashes }: BookStyle): boolean {
  if (OPENING_DASH_END.test(before)) return hasOpeningDashes;
  if (DASH_END.test(before)) return hasTightDashes || CLOSING_START.test(line);
  return hasTightDashes && WITHIN_SENTENCE_END.test(before) && DASH_START.test(line);
}

import { type BookWords, bookWords, HYPHEN_END, joinBrokenWord } from "../../brokenWords.ts";
import { CJK_END, CJK_START, LOWER_START, quantile, SENTENCE_END } from "../../lineText.ts";
import { isChapterLabel } from "../chapterStart.ts";
import type { PdfLine } from "./pdfLines.ts";
import { FLUSH_FACTOR, type PlacedLine, placeInColumns } from "./placeInColumns.ts";

interface Paragraph {
  /** All but the last line. To look at this one in the whole text would copy that for each line. */
  text: string;
  lastLine: string;
  isSetInLines: boolean;
  lines: PlacedLine[];
}

const newParagraph = (): Paragraph => ({ text: "", lastLine: "", isSetInLines: false, lines: [] });
const textOf = ({ text, lastLine }: Paragraph) => text + lastLine;

/** Much of this is a matter of taste in typesetting: the factors are multiples of the height of the letters. */
const INDENT_FACTOR = 0.8;
const SHORT_LINE_FACTOR = 2;
const SIZE_CHANGE = 0.15;
const NOTE_SIZE_CHANGE = 0.05;
const WIDE_SPACING = 1.4;
/** The number of a chapter stands well above its title. */
const LABEL_SPACING = 3;
/** Fewer lines than this end a little early by chance. */
const LEAST_LOST_HYPHENS = 0.02;
/** Of all lines. */
const LEAST_INDENTS = 0.03;

const PARAGRAPH_BREAK = "\n\n";
const LINE_BREAK = "\n";
const SOFT = "";

/** "She said:—" */
const BEFORE_SPEECH = /:\s?(?:--?|[–—])$/;
const SPEECH_START = /^["'\p{Pi}\p{Pf}„‚—–-]/u;
const BULLET = /^[•◦▪▫‣∙●○■□➢✓]/;
const LIST_LABEL = /^(?:[-–—*·]|\(?(?:\d{1,3}|[a-z]|[ivx]+)[.)]|[a-z\d]{1,3}(?:\.\d+)+\.?)\s/i;
/** The end of a line in a printed table of contents: dots as far as the number of the page. */
const LEADERS = /(?:\s?[.·…]){4,}\s*(?=\S{1,6}$)/;
const LONGEST_LINE = 300;

/**
 * The lines of a document joined to paragraphs, which are parted by blank lines, and where in the text each page
 * begins.
 */
export function joinPdfPages(pages: readonly PdfLine[][]): { text: string; starts: number[] } {
  const lines = placeInColumns(pages);
  const brokenWords = lines.filter(
    ({ text }, at) => HYPHEN_END.test(text) && LOWER_START.test(lines[at + 1]?.text ?? ""),
  );
  const endingEarly = lines.filter(({ lostHyphen }) => lostHyphen);
  const losesHyphens = endingEarly.length > Math.max(brokenWords.length, lines.length * LEAST_LOST_HYPHENS);
  const spacings = pages.map((page) =>
    quantile(
      page.slice(1).map(({ position }, at) => position - (page[at]?.position ?? 0)),
      0.5,
    ),
  );
  const textSize = quantile(
    lines.map(({ size }) => size),
    0.5,
  );
  /** Then a full line is followed by the rest of its paragraph, wherever that stands. */
  const hasIndents = lines.filter((line, at) => isFirstLine(line, lines[at + 1])).length > lines.length * LEAST_INDENTS;
  const goesOnAfter = (line: PlacedLine | undefined) => hasIndents && line !== undefined && line.room < line.size;
  const words = bookWords(lines.map(({ text }) => text));
  const starts: number[] = [];
  const paragraphs: string[] = [];
  let offset = 0;
  let open = newParagraph();
  /** What the notes at the foot of a page cut in two. They follow once it has come to its end. */
  let interrupted: Paragraph | undefined;
  let notes: string[] = [];

  const close = (...texts: string[]) => {
    paragraphs.push(...texts);
    offset += texts.reduce((length, text) => length + text.length + PARAGRAPH_BREAK.length, 0);
  };
  const endParagraph = (line: PlacedLine) => {
    if (interrupted) {
      notes.push(textOf(open));
      const isRest =
        LOWER_START.test(line.text) || (goesOnAfter(interrupted.lines.at(-1)) && line.indent < line.size / 2);
      if (isRest && isElsewhere(line, interrupted)) {
        open = interrupted;
        interrupted = undefined;
        return;
      }
    }
    const isNote = line.size < textSize * (1 - NOTE_SIZE_CHANGE);
    const last = open.lines.at(-1);
    const isCut = isOfSize(last, textSize) && (!SENTENCE_END.test(open.lastLine) || goesOnAfter(last));
    if (isNote && (interrupted || isCut)) {
      interrupted ??= open;
    } else {
      close(textOf(interrupted ?? open), ...notes);
      interrupted = undefined;
      notes = [];
    }
    open = newParagraph();
  };

  for (const [at, line] of lines.entries()) {
    const type = { spacing: spacings[line.page] ?? 0, size: textSize };
    const lineEnd = open.lines.length > 0 ? lineEndBefore(line, lines[at + 1], open, type) : SOFT;
    if (lineEnd === PARAGRAPH_BREAK) endParagraph(line);
    if (lineEnd === LINE_BREAK) open.isSetInLines = true;
    open.text +=
      lineEnd === LINE_BREAK
        ? open.lastLine + LINE_BREAK
        : openEnd(open.lastLine, line.text, words, losesHyphens && open.lines.at(-1)?.lostHyphen);
    open.lastLine = "";
    while (starts.length <= line.page) starts.push(offset + textOf(interrupted ?? open).length);
    // On pages of another width the dots would only fill lines.
    open.lastLine = hasLeaders(line) ? line.text.replace(LEADERS, " … ") : textOfLine(line, words);
    open.lines.push(line);
  }
  if (interrupted) close(textOf(interrupted), ...notes, textOf(open));
  else close(textOf(open), ...notes);
  while (starts.length < pages.length) starts.push(offset - PARAGRAPH_BREAK.length);
  return { text: paragraphs.join(PARAGRAPH_BREAK), starts };
}

const isOfSize = (line: PlacedLine | undefined, size: number) =>
  line !== undefined && Math.abs(line.size - size) <= NOTE_SIZE_CHANGE * size;

/** Whether a line stands in another column than the one that a paragraph stopped in, or on another page. */
function isElsewhere(line: PlacedLine, { lines }: Paragraph): boolean {
  const last = lines.at(-1);
  return isOfSize(last, line.size) && last !== undefined && (line.page > last.page || line.position < last.position);
}

/** What the end of the line before means: a new paragraph, a line of its own as in verse, or nothing. */
function lineEndBefore(
  line: PlacedLine,
  next: PlacedLine | undefined,
  { isSetInLines, lines: paragraph }: Paragraph,
  type: { spacing: number; size: number },
): string {
  const [first = line, before = first] = [paragraph[0], paragraph.at(-1)];
  const { size } = before;
  const isCut = line.page > before.page && !SENTENCE_END.test(before.text);
  if ((before.cells || line.cells) && !isCut) return PARAGRAPH_BREAK;
  const isTitle = Math.min(line.size, size) > (1 + SIZE_CHANGE) * type.size;
  const step = line.page === before.page ? line.position - before.position : 0;
  if (isTitle && isChapterLabel(before.text) && step < LABEL_SPACING * line.size) return LINE_BREAK;
  if (Math.abs(line.size - size) > SIZE_CHANGE * size) return PARAGRAPH_BREAK;
  if (step > WIDE_SPACING * type.spacing * Math.max(1, size / type.size)) return PARAGRAPH_BREAK;
  if (hasLeaders(before) || BULLET.test(line.text)) return PARAGRAPH_BREAK;
  // Titles are cut where it looks best.
  if (isTitle) return LIST_LABEL.test(line.text) || line.page !== before.page ? PARAGRAPH_BREAK : SOFT;

  if (before.isVerse && line.isVerse) return LOWER_START.test(line.text) ? SOFT : LINE_BREAK;
  if (HYPHEN_END.test(before.text) && LOWER_START.test(line.text)) return SOFT;
  if (before.isRow && line.isRow) return LIST_LABEL.test(line.text) ? PARAGRAPH_BREAK : LINE_BREAK;
  // The last entry of the contents.
  if (before.isRow && line.page > before.page && /\d$/.test(before.text)) return PARAGRAPH_BREAK;

  const endedSentence = SENTENCE_END.test(before.text) || BEFORE_SPEECH.test(before.text);
  const shift = line.indent - before.indent;
  const isShifted = Math.abs(shift) > INDENT_FACTOR * size;
  const isOnMargin = paragraph.length === 1 && shift < 0;
  if (LIST_LABEL.test(line.text) && (endedSentence || (isShifted && !isOnMargin) || hasLeaders(line))) {
    return PARAGRAPH_BREAK;
  }
  if (stoppedShort(before, line, paragraph.at(-2), endedSentence)) {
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
  if (paragraph.length === 1) return endedSentence && shift > 0 !== isListed ? PARAGRAPH_BREAK : SOFT;
  const standsOut = next?.page === line.page && (line.indent - next.indent) * Math.sign(shift) > INDENT_FACTOR * size;
  return endedSentence || standsOut ? PARAGRAPH_BREAK : SOFT;
}

const isFirstLine = (line: PlacedLine, next: PlacedLine | undefined) =>
  next?.page === line.page && line.indent - next.indent > INDENT_FACTOR * line.size;

const hasLeaders = ({ text }: PlacedLine) => text.length < LONGEST_LINE && LEADERS.test(text);

/** Whether there was room for the next word. */
function stoppedShort(
  before: PlacedLine,
  line: PlacedLine,
  beforeThat: PlacedLine | undefined,
  endedSentence: boolean,
): boolean {
  const [word = ""] = CJK_START.test(line.text) ? [line.text.slice(0, 2)] : line.text.split(" ", 1);
  const unitWidth = (line.end - line.start) / line.text.length;
  const needed = (word.length + 1) * unitWidth + (endedSentence ? 0 : SHORT_LINE_FACTOR * before.size);
  if (before.room <= needed) return false;
  // Text beside a picture has an edge of its own.
  return (
    (before.isRow && line.isRow) ||
    ![line, beforeThat].some((other) => other && Math.abs(other.end - before.end) < FLUSH_FACTOR * before.size)
  );
}

function textOfLine({ text, cells }: PlacedLine, words: BookWords): string {
  const joined = cells?.map((lines) => lines.reduce((before, line) => openEnd(before, line, words) + line, ""));
  return joined?.join(" ") ?? text;
}

/** The last line of a paragraph, ready for the next one. */
function openEnd(before: string, line: string, words: BookWords, lostHyphen = false): string {
  if (before === "" || (lostHyphen && LOWER_START.test(line))) return before;
  if (HYPHEN_END.test(before)) return joinBrokenWord(before, line, words);
  return CJK_END.test(before) && CJK_START.test(line) ? before : `${before} `;
}

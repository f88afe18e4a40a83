import { type BookWords, bookWords, HYPHEN_END, joinBrokenWord } from "../../brokenWords.ts";
import { CJK_END, CJK_START, LOWER_START, quantile, SENTENCE_END } from "../../lineText.ts";
import {
  hasLeaders,
  isFirstLine,
  LEADERS,
  LINE_BREAK,
  lineEndBefore,
  PARAGRAPH_BREAK,
  SAME_INDENT,
  SOFT,
} from "./lineEndBefore.ts";
import type { PdfLine } from "./pdfLines.ts";
import { type PlacedLine, placeInColumns } from "./placeInColumns.ts";

interface Paragraph {
  /** All but the last line. To look at this one in the whole text would copy that for each line. */
  text: string;
  lastLine: string;
  isSetInLines: boolean;
  lines: PlacedLine[];
}

const newParagraph = (): Paragraph => ({ text: "", lastLine: "", isSetInLines: false, lines: [] });
const textOf = ({ text, lastLine }: Paragraph) => text + lastLine;

const NOTE_START = /^[⁰¹²³⁴-⁹\d*†‡§]/u;
/** Of the height of the letters. */
const NOTE_SIZE_CHANGE = 0.05;
/** Fewer lines than this end a little early by chance. */
const LEAST_LOST_HYPHENS = 0.02;
/** Of all lines. */
const LEAST_INDENTS = 0.03;
const LEAST_COMMON = 0.6;
const SAME_SPACING = 0.1;
const LEAST_USUAL = 0.1;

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
  const spacings = spacingsOf(pages);
  const textSize = quantile(
    lines.map(({ size }) => size),
    0.5,
  );
  const isSmall = ({ size }: PlacedLine) => size < textSize * (1 - NOTE_SIZE_CHANGE);
  /** Then a full line is followed by the rest of its paragraph, wherever that stands. */
  const firstLines = lines.filter((line, at) => isFirstLine(line, lines[at + 1]));
  const hasIndents = firstLines.length > lines.length * LEAST_INDENTS;
  const usualIndent = hasIndents ? commonIndent(firstLines) : undefined;
  const goesOnAfter = (line: PlacedLine | undefined) =>
    line !== undefined && line.room < line.size && (hasIndents || !SENTENCE_END.test(line.text));
  const words = bookWords(lines.map(({ text }) => text));
  const starts: number[] = [];
  const paragraphs: string[] = [];
  let offset = 0;
  let open = newParagraph();
  /** What the notes at the foot of a page cut in two. They follow once it has come to its end. */
  let interrupted: Paragraph | undefined;
  let notes: string[] = [];
  /** A note that goes on among those of the next page. */
  let cutNote: Paragraph | undefined;

  const close = (...texts: string[]) => {
    paragraphs.push(...texts);
    offset += texts.reduce((length, text) => length + text.length + PARAGRAPH_BREAK.length, 0);
  };
  /** Whether a line belongs to the paragraph that the notes above it have interrupted. */
  const isRest = (line: PlacedLine, { lines: above }: Paragraph) =>
    LOWER_START.test(line.text) || (goesOnAfter(above.at(-1)) && line.indent < line.size / 2);
  const endParagraph = (line: PlacedLine, at: number) => {
    const ended = open;
    const last = ended.lines.at(-1);
    const isCutNote = last !== undefined && isSmall(last) && goesOnOverleaf(ended, lines, at, isSmall);
    if (isCutNote) cutNote = ended;
    else if (interrupted) notes.push(textOf(ended));
    if (interrupted && isRest(line, interrupted) && isElsewhere(line, interrupted)) {
      open = interrupted;
      interrupted = undefined;
      return;
    }
    const isCut = isOfSize(last, textSize) && (!SENTENCE_END.test(ended.lastLine) || goesOnAfter(last));
    if (isSmall(line) && (interrupted || isCut)) {
      interrupted ??= ended;
    } else {
      close(...[interrupted ?? ended].filter((whole) => whole !== cutNote).map(textOf), ...notes);
      interrupted = undefined;
      notes = [];
    }
    open = newParagraph();
    if (cutNote && isSmall(line)) {
      open = cutNote;
      cutNote = undefined;
    }
  };

  for (const [at, line] of lines.entries()) {
    const type = { spacing: spacings[line.page] ?? 0, size: textSize, indent: usualIndent };
    const lineEnd = open.lines.length > 0 ? lineEndBefore(line, lines[at + 1], open, type) : SOFT;
    if (lineEnd === PARAGRAPH_BREAK) endParagraph(line, at);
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

/** Undefined where most lines that stand out do so by different widths, as the items of lists do. */
function commonIndent(lines: readonly PlacedLine[]): number | undefined {
  const indents = lines.map(({ indent, size }) => indent / size);
  const common = quantile(indents, 0.5);
  const same = indents.filter((indent) => Math.abs(indent - common) < SAME_INDENT);
  return same.length > lines.length * LEAST_COMMON ? common : undefined;
}

/** From line to line, of each page. Where most paragraphs are a line long, those between them don't count. */
function spacingsOf(pages: readonly PdfLine[][]): number[] {
  const steps = pages.map((page) => page.slice(1).map(({ position }, at) => position - (page[at]?.position ?? 0)));
  const usual = quantile(steps.flat(), 0.5);
  return steps.map((own) => {
    const isUsual =
      own.filter((step) => Math.abs(step - usual) < SAME_SPACING * usual).length >= own.length * LEAST_USUAL;
    return isUsual ? Math.min(usual, quantile(own, 0.5)) : quantile(own, 0.5);
  });
}

/**
 * Whether a note that ends with its page goes on overleaf. `at` is the place of the next line. The notes there stand at
 * the foot as well, and the first one lacks a number.
 */
function goesOnOverleaf(
  { lines: note, lastLine }: Paragraph,
  lines: readonly PlacedLine[],
  at: number,
  isSmall: (line: PlacedLine) => boolean,
): boolean {
  const [first, last, next] = [note[0], note.at(-1), lines[at]];
  if (!first || !last || !next || next.page !== last.page + 1 || last.room > last.size) return false;
  let end = at;
  while (lines[end]?.page === next.page) end += 1;
  let foot = end;
  while (foot > at && isSmall(lines[foot - 1] as PlacedLine)) foot -= 1;
  const rest = lines[foot];
  if (foot === at || foot === end || !rest || NOTE_START.test(rest.text)) return false;
  return NOTE_START.test(first.text) || !SENTENCE_END.test(lastLine);
}

const isOfSize = (line: PlacedLine | undefined, size: number) =>
  line !== undefined && Math.abs(line.size - size) <= NOTE_SIZE_CHANGE * size;

/** Whether a line stands in another column than the one that a paragraph stopped in, or on another page. */
function isElsewhere(line: PlacedLine, { lines }: Paragraph): boolean {
  const last = lines.at(-1);
  return isOfSize(last, line.size) && last !== undefined && (line.page > last.page || line.position < last.position);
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

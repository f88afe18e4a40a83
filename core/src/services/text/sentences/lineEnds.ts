import { CJK } from "#core/base/language/cjk.ts";

/** So much tells how a text is written. */
const SAMPLE_CHARS = 200_000;
/** Single paragraphs and pages are asked for as well. */
const SHORTEST_BOOK = 10_000;
/** In letters, of which a Chinese or Korean character takes two. Lines of verse are shorter, and all about as long. */
const NARROWEST_SCREEN = 55;
const WIDEST_SCREEN = 170;
/** Where lines are paragraphs, only the longest ones look as if a screen had ended them. */
const LEAST_SOFT_SHARE = 0.3;
/** In running text a line begins with a capital letter by chance, in verse as a rule. */
const LEAST_SMALL_SHARE = 0.2;
/** Who broke the lines by hand didn't fill each of them. */
const LEAST_FILLED = 0.7;
/** Verse ends a sentence with every second or third line. */
const PROSE_SENTENCE_SHARE = 0.6;

const WIDE = new RegExp(`[${CJK}가-힣]`, "g");
const NEXT_WORD = new RegExp(`([^\\S\\n]*)([${CJK}]|[^\\s${CJK}]+)`, "y");
const SENTENCE_END = /[.!?…:。！？：][\p{Pe}\p{Pf}"'*_]*\s*$/u;
/** Without a letter or a number it is a rule between two parts of the text. */
const HAS_TEXT = /[\p{L}\p{N}]/u;
const BULLET = /^[*•·▪◦‣]$/;
const LIST_NUMBER = /^(?:\(?\d{1,3}[.)]|[–—-])$/;
/** A word that was broken, whatever ended the line. */
const BROKEN_WORD = /(?<=\p{Ll}-)\n(?=\p{Ll})/gu;
/** Takes a place in the text and is never shown. */
const NOTHING = "\u200B";
const IS_WIDE = new RegExp(`^[${CJK}]`);

/** What the line ends of a text stand for. */
export interface LineEnds {
  /** The width of the screen or sheet that the text was broken for; 0 when each line end is its author's own. */
  screenWidth: number;
  /** Whether each line is a paragraph, with no blank lines between them. */
  endParagraphs: boolean;
}

let latest: { text: string; lineEnds: LineEnds } | undefined;

/** Kept for the book asked for last: everything that shows or reads it asks. */
export function lineEndsOf(text: string): LineEnds {
  if (text.length < SHORTEST_BOOK) return findLineEnds(text);
  if (latest?.text !== text) latest = { text, lineEnds: findLineEnds(text.slice(0, SAMPLE_CHARS)) };
  return latest.lineEnds;
}

function findLineEnds(sample: string): LineEnds {
  const followed = [...lineFeedsOf(sample)].flatMap((lineFeed) => {
    const line = lineBefore(sample, lineFeed);
    return line.trim() !== "" && wordAfter(sample, lineFeed) ? [{ lineFeed, line, width: widthOf(line) }] : [];
  });
  const widths = followed.map(({ width }) => width).sort((a, b) => a - b);
  // Some lines, such as web addresses, stick out.
  const screenWidth = widths[Math.floor(widths.length * 0.9)] ?? 0;
  if (screenWidth < NARROWEST_SCREEN) return { screenWidth: 0, endParagraphs: false };

  const softEnds = followed.filter(({ lineFeed }) => isSoft(sample, lineFeed, screenWidth));
  const isMostlySoft = softEnds.length > followed.length * LEAST_SOFT_SHARE;
  if (screenWidth <= WIDEST_SCREEN && isMostlySoft && !beginWithCapitals(sample, softEnds)) {
    return { screenWidth, endParagraphs: false };
  }
  const sentenceEnds = followed.filter(({ line }) => SENTENCE_END.test(line)).length;
  return { screenWidth: 0, endParagraphs: sentenceEnds > followed.length * PROSE_SENTENCE_SHARE };
}

function beginWithCapitals(sample: string, lines: readonly { lineFeed: number; line: string }[]): boolean {
  const begin = { small: 0, capital: 0 };
  for (const { lineFeed, line } of lines) {
    const word = wordAfter(sample, lineFeed)?.word ?? "";
    if (SENTENCE_END.test(line)) continue;
    if (/^\p{Ll}/u.test(word)) begin.small += 1;
    else if (/^\p{Lu}/u.test(word)) begin.capital += 1;
  }
  return begin.small < (begin.small + begin.capital) * LEAST_SMALL_SHARE;
}

/** Whether a sentence that begins here is the first of its paragraph. */
export function beginsParagraph(text: string, rawStart: number): boolean {
  if (rawStart === 0) return true;
  if (text.charAt(rawStart - 1) !== "\n") return false;
  return lineEndsOf(text).endParagraphs || (rawStart > 1 && lineBefore(text, rawStart - 1).trim() === "");
}

/**
 * The text with its soft line ends, those put where a screen of the time ended, read as blanks, and as nothing between
 * Chinese or Japanese characters. It stays as long as it was, so that offsets hold in both.
 */
export function readSoftLineEnds(text: string, { screenWidth }: LineEnds): string {
  if (screenWidth === 0) return text.includes("-\n") ? text.replace(BROKEN_WORD, " ") : text;
  let read = "";
  let start = 0;
  for (const lineFeed of lineFeedsOf(text)) {
    if (!isSoft(text, lineFeed, screenWidth)) continue;
    const lineEnd = start + text.slice(start, lineFeed).trimEnd().length;
    const lineStart = lineFeed + 1 + (wordAfter(text, lineFeed)?.indent.length ?? 0);
    const blank = isInsideWord(text, lineFeed) ? NOTHING : " ";
    read +=
      text.slice(start, lineEnd) + blank.padStart(lineFeed + 1 - lineEnd, NOTHING).padEnd(lineStart - lineEnd, NOTHING);
    start = lineStart;
  }
  return read + text.slice(start);
}

export function isSoftLineEnd(text: string, lineFeed: number, { screenWidth }: LineEnds): boolean {
  return isSoft(text, lineFeed, screenWidth || Number.POSITIVE_INFINITY);
}

/** A line end is soft where the next word had no room, or where a word was broken. */
function isSoft(text: string, lineFeed: number, screenWidth: number): boolean {
  const next = wordAfter(text, lineFeed);
  if (!next) return false;
  const line = lineBefore(text, lineFeed);
  if (next.indent === "" && /\p{Ll}-$/u.test(line) && /^\p{Ll}/u.test(next.word)) return true;
  if (!HAS_TEXT.test(line) || BULLET.test(next.word)) return false;
  // An indent that is more than the one before begins a paragraph, or verse, unless it stands in mid-sentence.
  const isIndented = next.indent.includes("\u3000") || next.indent.length > line.length - line.trimStart().length;
  if ((isIndented || LIST_NUMBER.test(next.word)) && SENTENCE_END.test(line)) return false;
  const width = widthOf(line);
  if (width + 1 + widthOf(next.word) > screenWidth) return true;
  return !isIndented && width > screenWidth * LEAST_FILLED && /^\p{Ll}/u.test(next.word) && !SENTENCE_END.test(line);
}

/** Chinese and Japanese are written without blanks; after a soft hyphen a word goes on. */
function isInsideWord(text: string, lineFeed: number): boolean {
  const before = text.charAt(lineFeed - 1);
  return before === "\u00AD" || (IS_WIDE.test(before) && IS_WIDE.test(wordAfter(text, lineFeed)?.word ?? ""));
}

function* lineFeedsOf(text: string): Generator<number> {
  for (let at = text.indexOf("\n"); at >= 0; at = text.indexOf("\n", at + 1)) yield at;
}

function lineBefore(text: string, lineFeed: number): string {
  return lineFeed === 0 ? "" : text.slice(text.lastIndexOf("\n", lineFeed - 1) + 1, lineFeed);
}

function wordAfter(text: string, lineFeed: number): { indent: string; word: string } | undefined {
  NEXT_WORD.lastIndex = lineFeed + 1;
  const [, indent = "", word = ""] = NEXT_WORD.exec(text) ?? [];
  return word === "" ? undefined : { indent, word };
}

function widthOf(text: string): number {
  const shown = text.trimEnd();
  return shown.length + (shown.match(WIDE)?.length ?? 0);
}

import {
  endsSentence,
  indentOf,
  lineAfter,
  lineBefore,
  lineFeedsOf,
  type NextWord,
  widthOf,
  wordAfter,
} from "./lines.ts";

/** Who broke the lines by hand didn't fill each of them. */
const LEAST_FILLED = 0.7;
/** Some lines are a little longer than the others. */
const UNEVENNESS = 3;
/** So many a line lacks on average where words are broken. */
const MISSING_LETTERS = 2;
/** So many lines that all begin with a capital, most of them after a mark, aren't prose, not even in German. */
const SHORTEST_VERSE = 5;
/** Lines of verse are shorter. */
const SHORTEST_PARAGRAPH = 60;
const LONGEST_FRAGMENT = 80;
const LONGEST_OVERHANG = 80;

/** Without a letter or a number it is a rule between two parts of the text. */
const HAS_TEXT = /[\p{L}\p{N}]/u;
const RULE = /^([-=*~_#+^])\1{3,}$/;
const LIST_MARK = /^(?:[*•·▪◦‣]|\d+(?:\.\d+)+\.)$/;
/** What may mark an item, but stands within sentences as well. */
const POSSIBLE_LIST_MARK = /^(?:\(?\d{1,3}[.)]|[–—-])$/;
/** The next lines of an item stand in, mostly as far as its first word. */
const ITEM = /^[^\S\n]*(?:[*•·▪◦‣o:–—-]|\(?(?:[a-z]|\d{1,3})[.)]|(?:\w\.)?(?:\d+\.)+)\s+(?=\S)/;
const COMMENT = /^(?:#+|\/\/|\$)$/;
/** Of a comment, a command, a quoted letter or an address that a link stands for. */
const LINE_MARK = /^\s*(?:#+\s|\/\/\s|[$>]\s|\[[^\]^]+\]:\s+\S+:\/\/)/;
const CODE_WORD = /[\p{L}\d"'][/=_][\p{L}\d"'$/-]/u;
const SOME_CODE = 0.25;
const LEAST_CODE = 0.5;
/** Stays in one line with the name behind it. */
const SHORTENED_TITLE = /^(?:[DM]|\p{Lu}\p{Ll}{1,2})\.$/u;
const NAME_CHARS = 9;
/** Isn't indented. */
export const JAPANESE_SPEECH = /^[「『]/;
/** Begins a paragraph, also after a full line. */
const SPEECH = /^(?:[「『–—]|--)/;
const DEEPEST_STEP = 2;
/** Words that stand apart as in a table. Some authors put two blanks after a sentence. */
const COLUMNS = /[^\s.!?:]\s{2,}\S|\|/;
const GOES_ON = /^(?:[\p{Ll},]|[.;:!?)»…]+$)/u;
const GOES_ON_WITH_MARK = /^(?:,|(?!\.{2})[.;:!?)»…]+$)/;

/** The screen or sheet that a text was broken for. */
export interface Screen {
  /** 0 when each line end is its author's own. */
  screenWidth: number;
  /** Whether words that the screen broke are whole again, which makes two of its lines one. */
  hasWholeWords?: boolean;
  /** Whether each line that the screen didn't end is a paragraph, with no blank lines between them. */
  endParagraphs: boolean;
  /** Whether it broke a licence or a few quotations only, and the book itself has each paragraph on one line. */
  isPartial?: boolean;
  /** How far paragraphs are indented where that, and no blank line, sets them off. */
  paragraphIndent?: number;
}

export type LineEnd =
  | "of a paragraph"
  /** A word was broken, by whatever ended the line. */
  | "in a word"
  | "full"
  | "nearly full"
  | "with room in mid-sentence"
  | "of a sentence, or beside a list or a rule";

/** The line feeds that were put where the next word had no room. */
export function* softLineFeeds(text: string, screen: Screen): Generator<number> {
  let paragraph: { lineFeed: number; end: LineEnd }[] = [];
  for (const lineFeed of lineFeedsOf(text)) {
    const end = lineEndAt(text, lineFeed, screen);
    if (end !== "of a paragraph" && (end === "full" || !isBeforeList(text, lineFeed, paragraph))) {
      paragraph.push({ lineFeed, end });
    } else if (paragraph.length > 0) {
      yield* softIn(text, paragraph, screen);
      paragraph = [];
    }
  }
  yield* softIn(text, paragraph, screen);
}

/** Whether a full sentence ends with a colon: the lines of the table or program below it tell nothing about its own. */
const isBeforeList = (text: string, lineFeed: number, before: readonly { lineFeed: number; end: LineEnd }[]): boolean =>
  before.length > 0 &&
  before.every(({ lineFeed, end }) => end === "full" && beginsWith(/^\p{Ll}/u, text, lineFeed)) &&
  lineBefore(text, lineFeed).trimEnd().endsWith(":");

/** In verse some lines are full by chance. */
function* softIn(
  text: string,
  paragraph: readonly { lineFeed: number; end: LineEnd }[],
  { isPartial, endParagraphs, screenWidth }: Screen,
): Generator<number> {
  const countOf = (...ends: LineEnd[]) => paragraph.filter(({ end }) => ends.includes(end)).length;
  const afterMark = paragraph.filter(({ lineFeed }) => /\P{L}$/u.test(lineBefore(text, lineFeed).trimEnd()));
  const hasMarks = afterMark.length > paragraph.length / 2;
  const isCapital = ({ lineFeed }: { lineFeed: number }) => isBeforeCapital(text, lineFeed);
  // Verse in between mostly stands in.
  const isUneven =
    countOf("with room in mid-sentence") > 0 ||
    (countOf("nearly full") > countOf("full") &&
      paragraph.every(({ lineFeed }) => !/^\s/.test(lineBefore(text, lineFeed))));
  const isByHand = isUneven && isBrokenByHand(text, paragraph, screenWidth);
  const isVerse =
    (isPartial && paragraph.filter(isCapital).length * 2 > paragraph.length) ||
    countOf("with room in mid-sentence") > countOf("full", "nearly full") ||
    (hasMarks && !endParagraphs && countOf("nearly full", "with room in mid-sentence") > countOf("full")) ||
    (hasMarks && paragraph.length >= SHORTEST_VERSE && paragraph.every(isCapital));
  let wasSoft = false;
  for (const { lineFeed, end } of paragraph) {
    // What was left of a paragraph where a page of the printed book ended.
    const isRest: boolean =
      endParagraphs &&
      wasSoft &&
      end === "with room in mid-sentence" &&
      /^\p{Ll}/u.test(wordAfter(text, lineFeed)?.word ?? "");
    const isFull = end === "full" || end === "nearly full";
    wasSoft =
      end === "in a word" ||
      (isByHand
        ? isFull || goesOnInMidSentence(text, lineFeed, screenWidth * LEAST_FILLED)
        : !isVerse && (isRest || isFull));
    if (wasSoft) yield lineFeed;
  }
}

/** Prose whose lines its author ended about where the screen did: many sentences go on from one to the next. */
function isBrokenByHand(text: string, paragraph: readonly { lineFeed: number }[], screenWidth: number): boolean {
  const goingOn = paragraph.filter(({ lineFeed }) => goesOnInMidSentence(text, lineFeed));
  const width = paragraph.reduce((sum, { lineFeed }) => sum + widthOf(lineBefore(text, lineFeed)), 0);
  return goingOn.length * 3 > paragraph.length && width > paragraph.length * screenWidth * LEAST_FILLED;
}

/** With a small letter, or after a line as long as in prose. */
function goesOnInMidSentence(text: string, lineFeed: number, longLine = Number.POSITIVE_INFINITY): boolean {
  const line = lineBefore(text, lineFeed);
  const { indent = "", word = "" } = wordAfter(text, lineFeed) ?? {};
  // Below a term stands what it means, and programs stand in.
  const isBelow = indent.length > indentOf(line) + DEEPEST_STEP || (indent !== "" && word === "o");
  const isInTable = COLUMNS.test(line) && COLUMNS.test(lineAfter(text, lineFeed));
  const isInListing = LINE_MARK.test(line) || COMMENT.test(word) || codeShare(line) >= SOME_CODE;
  if (!/[\p{L},]\s*$/u.test(line) || isBelow || isInListing || isInTable) return false;
  return /^[\p{Ll},;)]/u.test(word) || widthOf(line) > longLine;
}

/** What share of the words of a line are paths, options and the like. */
function codeShare(line: string): number {
  if (!/[/=_]/.test(line)) return 0;
  const words = line.match(/\S+/g) ?? [];
  return words.filter((word) => CODE_WORD.test(word)).length / words.length;
}

/** A sentence may mention as many. Addresses are broken anywhere. */
const isListing = (line: string): boolean =>
  codeShare(line) >= LEAST_CODE && !/\s\p{Ll}+\s*$|(?<![^\s(])(?:https?:|\/\/|www\.)/u.test(line);

/** Whether a line is a comment, a command or the like, or another one or the next item begins below it. */
function isLineOfList(line: string, { word, indent }: NextWord): boolean {
  if (COMMENT.test(word) || LINE_MARK.test(line)) return true;
  // The "o" of plain text is a word in many languages.
  return word === "o" && indent !== "" && (indent.length < indentOf(line) || /^\s+o\s/.test(line));
}

export function isBeforeCapital(text: string, lineFeed: number): boolean {
  return /^(?:&#?\w+;|[^\p{L}&])*\p{Lu}/u.test(wordAfter(text, lineFeed)?.word ?? "");
}

/**
 * The line feeds within the paragraphs of a text that no screen broke. In some such texts, what stood in italics has a line
 * of its own.
 */
export function* tornLineFeeds(text: string, endParagraphs: boolean): Generator<number> {
  let torn: number[] = [];
  let longest = 0;
  for (const lineFeed of [...lineFeedsOf(text), text.length]) {
    const line = lineBefore(text, lineFeed);
    longest = Math.max(longest, line.length);
    const isTorn = endParagraphs ? goesOn(text, lineFeed, line) : wordAfter(text, lineFeed) !== undefined;
    if (line.trim() !== "" && isTorn) {
      torn.push(lineFeed);
      continue;
    }
    // No line of verse begins with a comma.
    if (longest >= SHORTEST_PARAGRAPH || torn.some((at) => beginsWith(GOES_ON_WITH_MARK, text, at))) yield* torn;
    torn = [];
    longest = 0;
  }
}

/** Whether the next line goes on with a sentence, or is a piece of one that the line after it goes on with. */
function goesOn(text: string, lineFeed: number, line: string): boolean {
  if (endsSentence(line)) return line.trimEnd().endsWith(":") && isPieceBefore(GOES_ON_WITH_MARK, text, lineFeed);
  const next = wordAfter(text, lineFeed);
  // What was left of a paragraph where a page of the printed book ended, among others that stand in.
  const isRest = next?.indent === "" && indentOf(line) > DEEPEST_STEP && line.trim().length > LONGEST_FRAGMENT;
  return isRest || beginsWith(GOES_ON, text, lineFeed) || isPieceBefore(GOES_ON, text, lineFeed);
}

function isPieceBefore(rest: RegExp, text: string, lineFeed: number): boolean {
  const nextFeed = text.indexOf("\n", lineFeed + 1);
  const length = nextFeed - lineFeed;
  if (nextFeed < 0 || length > LONGEST_FRAGMENT || !wordAfter(text, lineFeed)) return false;
  return !endsSentence(text.slice(lineFeed + 1, nextFeed)) && beginsWith(rest, text, nextFeed);
}

const beginsWith = (start: RegExp, text: string, lineFeed: number): boolean =>
  start.test(wordAfter(text, lineFeed)?.word ?? "");

export function lineEndAt(text: string, lineFeed: number, screen: Screen): LineEnd {
  const line = lineBefore(text, lineFeed);
  const next = wordAfter(text, lineFeed);
  if (!next || line.trim() === "") return "of a paragraph";
  const isWhole = () => endsSentence(line);
  const isInItem = !screen.paragraphIndent && next.indent.length > indentOf(line) && ITEM.test(line);
  const isIndented =
    !isInItem && next.indent !== "" && (next.indent.includes("\u3000") || next.indent.length > indentOf(line));
  if (isSpeech(next.word, screen) && isWhole()) return "of a paragraph";
  if (isIndented && !screen.isPartial && (screen.paragraphIndent || isWhole())) {
    return isNextOfStanza(line, next, screen) ? "of a sentence, or beside a list or a rule" : "of a paragraph";
  }
  if (isWordBroken(line, next)) return "in a word";

  const width = isInItem
    ? Math.max(widthOf(line), next.indent.length + widthOf(line.replace(ITEM, "")))
    : lastWidthOf(line, screen);
  // A paragraph that no screen broke stands among others.
  if (width > screen.screenWidth + LONGEST_OVERHANG) return "of a sentence, or beside a list or a rule";
  const tolerance = screen.endParagraphs ? 0 : UNEVENNESS;
  const needed = widthOf(next.word) + (SHORTENED_TITLE.test(next.word) && !isWhole() ? NAME_CHARS : 0);
  const hasRoom = width + 1 + needed <= screen.screenWidth - tolerance;
  // After a line of speech or a heading the next one isn't indented further. Verse is.
  const isAtIndent = next.indent !== "" && next.indent.length <= (screen.paragraphIndent ?? 0);
  if (isAtIndent && (hasRoom || isWhole())) return "of a paragraph";
  if (
    !HAS_TEXT.test(line) ||
    RULE.test(next.word) ||
    LIST_MARK.test(next.word) ||
    isLineOfList(line, next) ||
    (isInItem && line.trimEnd().endsWith(":")) ||
    (isListing(line) && isListing(lineAfter(text, lineFeed))) ||
    (POSSIBLE_LIST_MARK.test(next.word) && isWhole())
  ) {
    return "of a sentence, or beside a list or a rule";
  }
  if (hasRoom && next.indent === "" && !/^\p{Pe}/u.test(next.word) && isInVerse(text, lineFeed, line, screen))
    return "of a paragraph";
  // How much room there was is uncertain in a line that was two.
  if (!hasRoom || (screen.hasWholeWords && widthOf(line) > screen.screenWidth)) return "full";
  const isFilled = width > screen.screenWidth * LEAST_FILLED;
  // Where paragraphs are indented, verse is so too.
  if (screen.paragraphIndent && next.indent === "" && isFilled) return "full";
  if (isWhole()) return "of a sentence, or beside a list or a rule";
  return isFilled && !isIndented && /^\p{Ll}/u.test(next.word) ? "nearly full" : "with room in mid-sentence";
}

function isSpeech(word: string, { endParagraphs, paragraphIndent }: Screen): boolean {
  return (
    (endParagraphs && SPEECH.test(word)) ||
    (paragraphIndent !== undefined && paragraphIndent > 0 && JAPANESE_SPEECH.test(word))
  );
}

/** A manual's own hyphens stand at line ends alone, also where its lines are indented. */
function isWordBroken(line: string, { indent, word }: NextWord): boolean {
  if (!/[-\u2010]$/.test(line)) return false;
  const isInCapitals = /\p{Lu}{2}.$/u.test(line) && /^\p{Lu}{2}/u.test(word);
  const isInMidWord = isInCapitals || (/\p{Ll}.$/u.test(line) && /^\p{Ll}/u.test(word));
  return isInMidWord && (indent === "" || line.endsWith("\u2010"));
}

/** Lines of verse stand in by turns, further than paragraphs do, also where one of them ends a sentence. */
function isNextOfStanza(line: string, { indent }: NextWord, { paragraphIndent = 0 }: Screen): boolean {
  const before = indentOf(line);
  return before > paragraphIndent && indent.length <= before + DEEPEST_STEP;
}

/** Whether a line stands in like the one before it, and further than paragraphs do. */
function isInVerse(text: string, lineFeed: number, line: string, { paragraphIndent = 1 }: Screen): boolean {
  const indent = indentOf(line);
  if (indent <= Math.max(1, paragraphIndent)) return false;
  const before = lineBefore(text, lineFeed - line.length - 1);
  return before.trim() !== "" && indentOf(before) === indent;
}

/** Of the last of the screen's lines that were made one. */
export function lastWidthOf(line: string, { screenWidth, hasWholeWords }: Screen): number {
  const width = widthOf(line);
  if (!hasWholeWords || width <= screenWidth) return width;
  const usual = screenWidth - MISSING_LETTERS;
  return width - usual * Math.floor(width / usual);
}

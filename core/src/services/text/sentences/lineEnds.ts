import { CJK } from "#core/base/language/cjk.ts";
import { koreanWordTest } from "./koreanWords.ts";

/** So much tells how a text is written: some from its beginning, more from further on. */
const BEGINNING_CHARS = 20_000;
const SAMPLE_CHARS = 60_000;
/** Single paragraphs and pages are asked for as well. */
const SHORTEST_BOOK = 10_000;
/** In letters, of which a Chinese or Korean character takes two. Lines of verse are shorter, and all about as long. */
const NARROWEST_SCREEN = 55;
const WIDEST_SCREEN = 170;
/** Where lines are paragraphs, only the longest ones look as if a screen had ended them. */
const LEAST_SOFT_SHARE = 0.3;
/** Who broke the lines by hand didn't fill each of them. */
const LEAST_FILLED = 0.7;
/** Lines that end with whole words are now and then as full as this. */
const LEAST_FULL_SHARE = 0.8;
/** Nearly each line of verse begins with a capital, also where they are as long as those of prose. */
const VERSE_SHARE = 0.8;
/** So many lines that all do, most of them after a mark, aren't prose, not even in German. */
const SHORTEST_VERSE = 5;
/** Verse ends a sentence with every second or third line. */
const PROSE_SENTENCE_SHARE = 0.6;

const WIDE = new RegExp(`[${CJK}가-힣]`, "g");
const NEXT_WORD = new RegExp(`([^\\S\\n]*)([${CJK}]|[^\\s${CJK}]+)`, "y");
/** German quotations end with marks that open others, and Japanese ones need no full stop. */
const SENTENCE_END = /(?:[\p{STerm}…:：][\p{Pe}\p{Pf}\p{Pi}"'*_]*|[」』])\s*$/u;
/** Without a letter or a number it is a rule between two parts of the text. */
const HAS_TEXT = /[\p{L}\p{N}]/u;
const LIST_MARK = /^(?:[*•·▪◦‣]|\d+(?:\.\d+)+\.)$/;
/** What may mark an item, but stands within sentences as well. */
const POSSIBLE_LIST_MARK = /^(?:\(?\d{1,3}[.)]|[–—-])$/;
/** Fewer broken words are compounds whose hyphen was the author's, and can be mended by hand. */
const LEAST_BROKEN_WORDS = 5;
const LEAST_BROKEN_SHARE = 0.03;
/** Where lines end within compounds alone, most of these stand within a line all the same. */
const LEAST_BROKEN_PER_COMPOUND = 0.4;
/** A word that was broken, whatever ended the line. */
const BROKEN_WORD = /(?<=\p{Ll}-)\n(?=\p{Ll})/gu;
const INDENTED_PARAGRAPH = /(?:[\p{STerm}…:]\P{L}?|[」』])\n[^\S\n]+\S/gu;
/** Where lines go on indented, as in lists and licences, an indent begins no paragraph. */
const INDENTED_REST = /[\p{L},]\n[^\S\n]+\S/gu;
/** Japanese speech isn't indented. */
const PARAGRAPH_START = /^(?:[^\S\n]|[「『]|$)/;
const BLANK_LINE = /\n[^\S\n]*\n/g;
const KOREAN_LINE_END = /^[가-힣]\n[^\S\n]*[가-힣]/;
/** Takes a place in the text and is never shown. */
const NOTHING = "\u200B";
const IS_WIDE = new RegExp(`^[${CJK}]`);

/** What the line ends of a text stand for. */
export interface LineEnds {
  /** The width of the screen or sheet that the text was broken for; 0 when each line end is its author's own. */
  screenWidth: number;
  /** Whether each line is a paragraph, with no blank lines between them. */
  endParagraphs: boolean;
  /** Whether words stand close to both sides of a dash, so that a line may end between them without a blank. */
  hasTightDashes?: boolean;
  /** Whether a blank at its start, and no blank line, sets a paragraph off. */
  indentParagraphs?: boolean;
  /** Where lines end in broken words: the words that have a hyphen of their own. */
  compounds?: ReadonlySet<string>;
  /** For Korean lines that were broken at any syllable: whether two of them belong to one word. */
  isKoreanWord?: (before: string, after: string) => boolean;
}

let latest: { text: string; lineEnds: LineEnds } | undefined;

/** Kept for the book asked for last: everything that shows or reads it asks. */
export function lineEndsOf(text: string): LineEnds {
  if (text.length < SHORTEST_BOOK) return findLineEnds(text);
  if (latest?.text !== text) latest = { text, lineEnds: findLineEnds(sampleOf(text)) };
  return latest.lineEnds;
}

function sampleOf(text: string): string {
  if (text.length < SAMPLE_CHARS) return text;
  const later = text.indexOf("\n", Math.floor(text.length * 0.3));
  const rest = later < 0 ? "" : text.slice(later, later + SAMPLE_CHARS - BEGINNING_CHARS);
  return `${text.slice(0, BEGINNING_CHARS)}\n${rest}`;
}

function findLineEnds(sample: string): LineEnds {
  const lines = [...lineFeedsOf(sample)].flatMap((lineFeed) => {
    const line = lineBefore(sample, lineFeed);
    return line.trim() !== "" && wordAfter(sample, lineFeed) ? [line] : [];
  });
  const widths = lines.map(widthOf).sort((a, b) => a - b);
  // Some lines, such as web addresses, stick out.
  const screenWidth = widths[Math.floor(widths.length * 0.9)] ?? 0;
  if (screenWidth < NARROWEST_SCREEN) return { screenWidth: 0, endParagraphs: false };

  const softEnds = screenWidth > WIDEST_SCREEN ? [] : [...softLineFeeds(sample, screenWidth)];
  const isVerse =
    softEnds.filter((lineFeed) => isBeforeCapital(sample, lineFeed)).length > softEnds.length * VERSE_SHARE;
  if (!isVerse && softEnds.length > lines.length * LEAST_SOFT_SHARE) {
    const koreanEnds = softEnds.filter((lineFeed) => KOREAN_LINE_END.test(sample.slice(lineFeed - 1, lineFeed + 20)));
    const full = koreanEnds.filter((lineFeed) => widthOf(lineBefore(sample, lineFeed)) > screenWidth - 3);
    const breaksWords = full.length > koreanEnds.length * LEAST_FULL_SHARE;
    const hasTightDashes = count(sample, /\p{L}(?:--|—)\p{L}/gu) > count(sample, /\p{L}(?:--|—) \p{L}/gu);
    const isKoreanWord = breaksWords ? koreanWordTest(sample) : undefined;
    const indentParagraphs =
      count(sample, INDENTED_PARAGRAPH) > Math.max(count(sample, BLANK_LINE), count(sample, INDENTED_REST));
    const compounds = findCompounds(sample, softEnds.length);
    return { screenWidth, endParagraphs: false, indentParagraphs, hasTightDashes, compounds, isKoreanWord };
  }
  const sentenceEnds = lines.filter((line) => SENTENCE_END.test(line)).length;
  return { screenWidth: 0, endParagraphs: sentenceEnds > lines.length * PROSE_SENTENCE_SHARE };
}

function findCompounds(sample: string, softEnds: number): Set<string> | undefined {
  const brokenWords = count(sample, BROKEN_WORD);
  if (brokenWords < Math.max(LEAST_BROKEN_WORDS, softEnds * LEAST_BROKEN_SHARE)) return undefined;
  const compounds = sample.toLowerCase().match(/\p{L}+-\p{L}+/gu) ?? [];
  return brokenWords < compounds.length * LEAST_BROKEN_PER_COMPOUND ? undefined : new Set(compounds);
}

/** Whether a sentence that begins here is the first of its paragraph. */
export function beginsParagraph(text: string, rawStart: number): boolean {
  if (rawStart === 0) return true;
  if (text.charAt(rawStart - 1) !== "\n") return false;
  const before = lineBefore(text, rawStart - 1);
  return before.trim() === "" || endsParagraph(before, text.slice(rawStart, rawStart + 1), lineEndsOf(text));
}

/** Whether a line end of the author's own, with no blank line after it, ends a paragraph; the last one of a text does. */
export function endsParagraph(before: string, after: string, { endParagraphs, indentParagraphs }: LineEnds): boolean {
  return endParagraphs || (indentParagraphs === true && PARAGRAPH_START.test(after) && SENTENCE_END.test(before));
}

/**
 * The text with its soft line ends, those put where a screen of the time ended, read as blanks, and as nothing between
 * Chinese or Japanese characters. It stays as long as it was, so that offsets hold in both.
 */
export function readSoftLineEnds(text: string, lineEnds: LineEnds): string {
  const { screenWidth } = lineEnds;
  if (screenWidth === 0) return text.includes("-\n") ? text.replace(BROKEN_WORD, " ") : text;
  let read = "";
  let start = 0;
  for (const lineFeed of softLineFeeds(text, screenWidth)) {
    const isWhole = isWordWhole(text, lineFeed, lineEnds);
    const lineEnd = start + text.slice(start, lineFeed).trimEnd().length - (isWhole ? 1 : 0);
    const lineStart = lineFeed + 1 + (wordAfter(text, lineFeed)?.indent.length ?? 0);
    const blank = isWhole || isWithoutBlank(text, lineFeed, lineEnds) ? NOTHING : " ";
    read +=
      text.slice(start, lineEnd) + blank.padStart(lineFeed + 1 - lineEnd, NOTHING).padEnd(lineStart - lineEnd, NOTHING);
    start = lineStart;
  }
  return read + text.slice(start);
}

/** Whether what lies before a line end and what follows can be read apart from each other. */
export function isCuttingPoint(text: string, lineFeed: number, { screenWidth }: LineEnds): boolean {
  if (screenWidth === 0) return lineEndAt(text, lineFeed, Number.POSITIVE_INFINITY) !== "in a word";
  return lineEndAt(text, lineFeed, screenWidth) === "of a paragraph";
}

type LineEnd =
  | "of a paragraph"
  /** A word was broken, by whatever ended the line. */
  | "in a word"
  | "full"
  | "nearly full"
  | "with room in mid-sentence"
  | "of a sentence, or beside a list or a rule";

/** The line feeds that were put where the next word had no room. */
function* softLineFeeds(text: string, screenWidth: number): Generator<number> {
  let paragraph: { lineFeed: number; end: LineEnd }[] = [];
  for (const lineFeed of lineFeedsOf(text)) {
    const end = lineEndAt(text, lineFeed, screenWidth);
    if (end !== "of a paragraph") {
      paragraph.push({ lineFeed, end });
    } else if (paragraph.length > 0) {
      yield* softIn(text, paragraph);
      paragraph = [];
    }
  }
  yield* softIn(text, paragraph);
}

/** In verse some lines are full by chance. */
function* softIn(text: string, paragraph: readonly { lineFeed: number; end: LineEnd }[]): Generator<number> {
  const countOf = (...ends: LineEnd[]) => paragraph.filter(({ end }) => ends.includes(end)).length;
  const isVerse =
    countOf("nearly full", "with room in mid-sentence") > countOf("full") ||
    (paragraph.length >= SHORTEST_VERSE &&
      paragraph.every(({ lineFeed }) => isBeforeCapital(text, lineFeed)) &&
      paragraph.filter(({ lineFeed }) => /\P{L}$/u.test(lineBefore(text, lineFeed).trimEnd())).length >
        paragraph.length / 2);
  for (const { lineFeed, end } of paragraph) {
    if (end === "in a word" || (!isVerse && (end === "full" || end === "nearly full"))) yield lineFeed;
  }
}

function isBeforeCapital(text: string, lineFeed: number): boolean {
  return /^(?:&#?\w+;|[^\p{L}&])*\p{Lu}/u.test(wordAfter(text, lineFeed)?.word ?? "");
}

function lineEndAt(text: string, lineFeed: number, screenWidth: number): LineEnd {
  const line = lineBefore(text, lineFeed);
  const next = wordAfter(text, lineFeed);
  if (!next || line.trim() === "") return "of a paragraph";
  const endsSentence = SENTENCE_END.test(line);
  const isIndented = next.indent.includes("\u3000") || next.indent.length > line.length - line.trimStart().length;
  if (isIndented && endsSentence) return "of a paragraph";
  if (next.indent === "" && /\p{Ll}-$/u.test(line) && /^\p{Ll}/u.test(next.word)) return "in a word";
  if (!HAS_TEXT.test(line) || LIST_MARK.test(next.word) || (endsSentence && POSSIBLE_LIST_MARK.test(next.word))) {
    return "of a sentence, or beside a list or a rule";
  }
  const width = widthOf(line);
  if (width + 1 + widthOf(next.word) > screenWidth) return "full";
  if (endsSentence) return "of a sentence, or beside a list or a rule";
  const isNearlyFull = !isIndented && width > screenWidth * LEAST_FILLED && /^\p{Ll}/u.test(next.word);
  return isNearlyFull ? "nearly full" : "with room in mid-sentence";
}

/** Whether a line ends with a hyphen that goes once the word is whole again. */
function isWordWhole(text: string, lineFeed: number, { compounds }: LineEnds): boolean {
  if (!compounds || text.charAt(lineFeed - 1) !== "-") return false;
  const [start = ""] = /\p{L}*\p{Ll}-$/u.exec(text.slice(Math.max(0, lineFeed - 40), lineFeed)) ?? [];
  const [end = ""] = /^\p{Ll}+/u.exec(text.slice(lineFeed + 1, lineFeed + 40)) ?? [];
  return start !== "" && end !== "" && !compounds.has((start + end).toLowerCase());
}

/** Chinese and Japanese are written without blanks; after a soft hyphen a word goes on. */
function isWithoutBlank(text: string, lineFeed: number, { hasTightDashes, isKoreanWord }: LineEnds): boolean {
  const before = text.charAt(lineFeed - 1);
  const next = wordAfter(text, lineFeed)?.word ?? "";
  const after = next.charAt(0);
  if (before === "\u00AD" || (IS_WIDE.test(before) && IS_WIDE.test(after))) return true;
  const hasDash =
    /[^\s—-](?:--|—)$/.test(text.slice(Math.max(0, lineFeed - 3), lineFeed)) || /^(?:--|—)[^—-]/.test(next);
  if (hasTightDashes && hasDash) return true;
  return isKoreanWord !== undefined && /^[가-힣]{2}$/.test(before + after) && isKoreanWord(before, after);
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
  return shown.length + count(shown, WIDE);
}

function count(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0;
}

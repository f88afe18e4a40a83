import { CJK } from "#core/base/language/cjk.ts";
import { AFTER_OPEN_HYPHEN } from "../lineText.ts";
import { type LineEnds, lineEndsOf } from "./lineEnds.ts";
import { endsSentence, lineAfter, lineBefore, wordAfter } from "./lines.ts";
import { lineEndAt, softLineFeeds, tornLineFeeds } from "./softLineFeeds.ts";

/** Takes a place in the text and is never shown. */
const NOTHING = "\u200B";
const IS_WIDE = new RegExp(`^[${CJK}]`);
const WIDE_MARK = /^[“”‘’…—]/;
const BROKEN_WORD = /(?<=\p{Ll}-)\n(?=\p{Ll})/gu;
const LONGEST_WORD = 40;
const OPENING_DASH = /^\s*[-–—]\s*$/;
/** A sentence that was torn goes on with its mark. */
const CLOSING_MARK = /^[,.;:!?)»…]/;

/** "* * *" parts two pieces of a text, also where there are no blank lines around it. */
const ORNAMENT = /^\s*(?:(?:\*\s*){3,7}|[⁂%]\s*)$/;
const OPENING_MARK = /^[“‘([¿¡]$/;

/** Whether a sentence that begins here is the first of its paragraph. */
export function beginsParagraph(text: string, rawStart: number): boolean {
  if (rawStart === 0) return true;
  const lineFeed = rawStart - 1;
  if (text.charAt(lineFeed) !== "\n") return false;
  return lineBefore(text, lineFeed).trim() === "" || endsParagraph(text, lineFeed, lineEndsOf(text));
}

/** Whether a line feed of the author's own ends a paragraph. */
export function endsParagraph(text: string, lineFeed: number, lineEnds: LineEnds): boolean {
  const { screenWidth, endParagraphs } = lineEnds;
  if (ORNAMENT.test(lineBefore(text, lineFeed)) || ORNAMENT.test(lineAfter(text, lineFeed))) return true;
  return endParagraphs || (screenWidth > 0 && lineEndAt(text, lineFeed, lineEnds) === "of a paragraph");
}

/**
 * The text with its soft line ends, those put where a screen of the time ended, read as blanks, and as nothing between
 * Chinese or Japanese characters. It stays as long as it was, so that offsets hold in both.
 */
export function readSoftLineEnds(text: string, lineEnds: LineEnds): string {
  const { screenWidth, hasTornSentences } = lineEnds;
  if (screenWidth === 0 && !hasTornSentences) return text.includes("-\n") ? text.replace(BROKEN_WORD, " ") : text;
  let read = "";
  let start = 0;
  for (const lineFeed of hasTornSentences
    ? tornLineFeeds(text, lineEnds.endParagraphs)
    : softLineFeeds(text, lineEnds)) {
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
export function isCuttingPoint(text: string, lineFeed: number, lineEnds: LineEnds): boolean {
  const { screenWidth, hasTornSentences } = lineEnds;
  const line = lineBefore(text, lineFeed);
  if (hasTornSentences)
    return line.trim() === "" || (lineEnds.endParagraphs && /[^\s:]\s*$/.test(line) && endsSentence(line));
  const screen = screenWidth === 0 ? { screenWidth: Number.POSITIVE_INFINITY, endParagraphs: false } : lineEnds;
  const end = lineEndAt(text, lineFeed, screen);
  return screenWidth === 0 ? end !== "in a word" : end === "of a paragraph";
}

/** Whether a line ends with a hyphen that goes once the word is whole again: the book tells by how it writes it elsewhere. */
function isWordWhole(text: string, lineFeed: number, { hyphens }: LineEnds): boolean {
  const hyphen = text.charAt(lineFeed - 1);
  if (hyphen === "\u2010") return true;
  if (!hyphens || hyphen !== "-") return false;
  const [, start = ""] = /(\p{L}*\p{L})-$/u.exec(text.slice(Math.max(0, lineFeed - 40), lineFeed)) ?? [];
  const [end = ""] = /^\p{L}+/u.exec(text.slice(lineFeed + 1, lineFeed + 40)) ?? [];
  if (start === "" || end === "" || hyphens.compounds.has(`${start}-${end}`.toLowerCase())) return false;
  if (hyphens.words.has((start + end).toLowerCase())) return true;
  return hyphens.areBreaks && !AFTER_OPEN_HYPHEN.test(end) && !/^\p{Ll}\p{Lu}/u.test(start.slice(-1) + end);
}

/** Chinese and Japanese are written without blanks; after a soft hyphen a word goes on. */
function isWithoutBlank(text: string, lineFeed: number, lineEnds: LineEnds): boolean {
  const { hasTightDashes, hasTornSentences, isKoreanWord } = lineEnds;
  const line = lineBefore(text, lineFeed);
  const before = line.trimEnd().at(-1) ?? "";
  const next = wordAfter(text, lineFeed)?.word ?? "";
  const after = next.charAt(0);
  if (before === "\u00AD" || OPENING_MARK.test(before) || (isWide(before, after) && isWide(after, before))) return true;
  if (hasTornSentences && (CLOSING_MARK.test(next) || OPENING_DASH.test(line))) return true;
  if (hasTightDashes && (/[^\s—-](?:--|—)$/.test(line.slice(-3)) || /^(?:--|—)[^—-]/.test(next))) return true;
  if (!isKoreanWord) return false;
  return CLOSING_MARK.test(next) || isKoreanWord(line, text.slice(lineFeed + 1, lineFeed + LONGEST_WORD).trimStart());
}

const isWide = (character: string, neighbour: string): boolean =>
  IS_WIDE.test(character) || (WIDE_MARK.test(character) && IS_WIDE.test(neighbour));

export interface Line {
  /** Trimmed and without the numbers of notes; empty for a blank line. */
  text: string;
  /** Leading white space, in UTF-16 units. */
  indent: number;
  /** Raw offset of the first character that isn't blank. */
  charOffset: number;
}

/** The lines of a book's own text, without the frame that Project Gutenberg puts around it. */
export interface LineIndex {
  lines: Line[];
  hasTocBlocks: boolean;
  /** Whether the line belongs to a printed table of contents. */
  inTocBlock: (line: Line) => boolean;
}

const NOTE_NUMBER = /(?<=[\p{L}\p{N}])\[\d{1,3}\]/gu;
/** This many blank lines end a printed table of contents. */
const TOC_BLOCK_BLANKS = 3;
const LONGEST_TITLE = 200;
const SEPARATOR_LINE = /^[-=*_ ]{5,}$/;
/** Where a printed table of contents names the page; not the number in "Chapter 7". */
const PAGE_NUMBER = /(?:[\s.·…_]*[.·…_]{2,}\s*|\s{2,}|(?<=\S\s+\S+)\s)\d{1,3}$/;
const CHAPTER_NUMBER = /^(?:\d{1,3}|[ivxlc]+|[一二三四五六七八九十]+)$/;

/** Whether there are blank lines around a line. */
export function standsAlone(lines: readonly Line[], at: number): boolean {
  return !lines[at - 1]?.text && !lines[at + 1]?.text;
}

/** The lines from one to the next blank one, as one text; none if that is longer than a title. */
export function titleAt(lines: readonly Line[], from: number): string | undefined {
  let title = lines[from]?.text ?? "";
  for (let at = from + 1; lines[at]?.text && title.length <= LONGEST_TITLE; at += 1) title += ` ${lines[at]?.text}`;
  return title === "" || title.length > LONGEST_TITLE ? undefined : title;
}

/** The words by which a chapter is known again, in the printed table of contents and above its text. */
export function titleWords(text: string): string[] {
  return (
    text
      .replace(PAGE_NUMBER, "")
      .toLowerCase()
      .match(/[\p{L}\p{M}\p{N}]+/gu) ?? []
  );
}

/** A title without "VII" or "Chapter 7", if it has more than that. */
export function withoutNumber(words: readonly string[]): readonly string[] {
  const number = words.slice(0, 2).findLastIndex((word) => CHAPTER_NUMBER.test(word));
  return words.length > number + 1 ? words.slice(number + 1) : words;
}

/** Where the next line with text is, forwards or backwards; beyond the lines when there is none. */
export function nextText(lines: readonly Line[], from: number, step: 1 | -1): number {
  let at = from + step;
  while (lines[at]?.text === "") at += step;
  return at;
}

/** Whether a line is a title that was listed before, its number or its words alone included. */
function isTitleAgain(text: string, title: readonly string[]): boolean {
  const words = text.length > LONGEST_TITLE ? [] : titleWords(text);
  if (words.length === 0 || words.length > title.length) return false;
  const isBeginning = words.every((word, at) => word === title[at]);
  if (isBeginning) return words.length === title.length || CHAPTER_NUMBER.test(words.at(-1) ?? "");
  return words.join(" ") === withoutNumber(title).join(" ");
}

export function buildLineIndex(rawContent: string, tocMarkers: readonly RegExp[]): LineIndex {
  const lines = stripGutenbergFrame(rawContent);
  const printedToc = findTocBlocks(lines, tocMarkers);
  return { lines, hasTocBlocks: printedToc.size > 0, inTocBlock: (line) => printedToc.has(line) };
}

function stripGutenbergFrame(rawContent: string): Line[] {
  let lines: Line[] = [];
  let lineStart = 0;
  for (const line of rawContent.split("\n")) {
    if (line.includes("***")) {
      if (/\*{3}\s*END OF/.test(line)) break;
      if (/\*{3}\s*START OF/.test(line)) {
        lines = [];
        lineStart += line.length + 1;
        continue;
      }
    }
    const indent = line.length - line.trimStart().length;
    const text = line.includes("[") ? line.replace(NOTE_NUMBER, "") : line;
    lines.push({ text: text.trim(), indent, charOffset: lineStart + indent });
    lineStart += line.length + 1;
  }
  return lines;
}

function findTocBlocks(lines: readonly Line[], markers: readonly RegExp[]): Set<Line> {
  const inBlocks = new Set<Line>();
  for (let at = 0; at < lines.length; at += 1) {
    const text = lines[at]?.text ?? "";
    // "Índice de todos …" may be the beginning of a line in mid-sentence.
    if (text === "" || lines[at - 1]?.text || !markers.some((marker) => marker.test(text))) continue;
    const end = tocBlockEnd(lines, at + 1);
    for (const line of lines.slice(at, end)) inBlocks.add(line);
    at = end;
  }
  return inBlocks;
}

function tocBlockEnd(lines: readonly Line[], from: number): number {
  let blanks = 0;
  let firstTitle: string[] = [];
  for (let at = from; at < lines.length; at += 1) {
    const text = lines[at]?.text ?? "";
    // The first chapter begins where its title comes again.
    if (SEPARATOR_LINE.test(text) || isTitleAgain(text, firstTitle)) return at;
    if (firstTitle.length === 0) firstTitle = titleWords(text);
    blanks = text === "" ? blanks + 1 : 0;
    if (blanks === TOC_BLOCK_BLANKS) return at - TOC_BLOCK_BLANKS + 1;
  }
  return lines.length;
}

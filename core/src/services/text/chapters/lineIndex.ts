export interface Line {
  /** Trimmed; empty for a blank line. */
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

/** This many blank lines end a printed table of contents. */
const TOC_BLOCK_BLANKS = 3;
const SEPARATOR_LINE = /^[-=*_ ]{5,}$/;
/** Where a printed table of contents names the page. */
const PAGE_NUMBER = /[\s.·…]*\d*$/;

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
    lines.push({ text: line.trim(), indent, charOffset: lineStart + indent });
    lineStart += line.length + 1;
  }
  return lines;
}

function findTocBlocks(lines: readonly Line[], markers: readonly RegExp[]): Set<Line> {
  const inBlocks = new Set<Line>();
  for (let at = 0; at < lines.length; at += 1) {
    const text = lines[at]?.text ?? "";
    if (text === "" || !markers.some((marker) => marker.test(text))) continue;
    const end = tocBlockEnd(lines, at + 1);
    for (const line of lines.slice(at, end)) inBlocks.add(line);
    at = end;
  }
  return inBlocks;
}

function tocBlockEnd(lines: readonly Line[], from: number): number {
  let blanks = 0;
  let firstTitle = "";
  for (let at = from; at < lines.length; at += 1) {
    const text = lines[at]?.text ?? "";
    // The first chapter begins where its title comes again.
    if (SEPARATOR_LINE.test(text) || (firstTitle !== "" && text === firstTitle)) return at;
    firstTitle ||= text.replace(PAGE_NUMBER, "");
    blanks = text === "" ? blanks + 1 : 0;
    if (blanks === TOC_BLOCK_BLANKS) return at - TOC_BLOCK_BLANKS + 1;
  }
  return lines.length;
}

import { isSetInLines } from "../paragraphs/drawnText.ts";
import { withoutFillers } from "../sentences/authorsMarks.ts";
import type { PageMetrics, PrepareParagraph } from "./measurementMessages.ts";

/** Tells of a text with single blanks where the line that begins at `start` goes over to the next one. */
export type BreakLines<Place = number> = (text: string) => (start: number, width: number) => Place;

/** Undefined stands for a place that is uncertain. */
export type TryToBreakLines = BreakLines<number | undefined>;

/** Lays a paragraph out with lines broken by `breakLines`. */
export function layOutParagraph(
  { maxWidth, indent }: Pick<PageMetrics, "maxWidth" | "indent">,
  breakLines: TryToBreakLines,
): PrepareParagraph {
  return (sentences) => {
    const { text, starts, ends } = joinSentences(sentences);
    const lastLineFeed = isSetInLines(text) ? text.trimEnd().lastIndexOf("\n") : -1;
    const nextLine = breakLines(text);

    return (from, indents, room) => {
      const lines: number[] = [];
      let lineStart = starts[from] as number;
      // The last line of verse is drawn like prose when a page begins within it.
      const isVerse = lineStart <= lastLineFeed;
      for (let lineCount = 0; ; lineCount += 1) {
        while ((ends[from + lines.length] ?? Number.POSITIVE_INFINITY) <= lineStart) lines.push(lineCount);
        if (lineCount >= room || from + lines.length === sentences.length) return lines;
        const isLineOfVerse = lineCount === 0 || text.charAt(lineStart - 1) === "\n";
        // A line of verse that is wider than the page goes on further in.
        const ownIndent = isVerse ? (isLineOfVerse ? indent : 2 * indent) : (indents[lineCount] ?? 0);
        const lineEnd = nextLine(lineStart, maxWidth - ownIndent);
        if (lineEnd === undefined) return undefined;
        lineStart = lineEnd;
      }
    };
  };
}

/** The sentences of a paragraph, as the page draws them, as one text without the signs that take no room. */
export function joinSentences(sentences: readonly string[]) {
  let text = "";
  const starts: number[] = [];
  /** Where each sentence ends, without the blank behind it, which takes no room. */
  const ends: number[] = [];
  for (const sentence of sentences) {
    const shown = withoutFillers(sentence);
    starts.push(text.length);
    text += shown;
    ends.push(text.length - (shown.length - shown.trimEnd().length));
  }
  return { text, starts, ends };
}

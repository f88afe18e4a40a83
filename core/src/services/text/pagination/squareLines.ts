import { insetMarks } from "./insetMarks.ts";
import { findInsets, type Inset, type InsetBreak } from "./insets.ts";
import type { TryToBreakLines } from "./layOutParagraph.ts";

/** What follows a line feed is out of reach of any line before it. */
const LINE_FEED_PX = 1e6;
/** Whatever line it is on is uncertain. */
const UNKNOWN: Inset = { width: 0, breaks: [], blur: 1e6 };
/** A browser rounds lengths to this. */
const LAYOUT_UNIT_PX = 1 / 64;

/** Breaks the lines of a Chinese or Japanese text by adding up widths. A square is as wide as `em`. */
export function squareLines(
  em: number,
  insets: ReadonlyMap<string, Inset>,
  measure: (text: string) => number,
): TryToBreakLines {
  const widths = new Map<string, number>();
  const widthOf = (word: string) => {
    let width = widths.get(word);
    if (width === undefined) {
      // Numbers are drawn with the letters before them.
      width = /^["']*\d/.test(word) ? measure(`x ${word}`) - measure("x ") : measure(word);
      widths.set(word, width);
    }
    return width;
  };
  const blankWidth = widthOf(" ");
  const marksOf = insetMarks(em, insets, widthOf);

  return (text) => {
    // For each place in the text, as in `InsetBreak`. Where no line may end, it is out of reach.
    const lineEnds = new Float64Array(text.length + 1).fill(Number.POSITIVE_INFINITY);
    const lineStarts = new Float64Array(text.length + 1);
    /** The uncertainty of all insets up to each place. */
    const blurs = new Float64Array(text.length + 1);
    let reached = 0;
    let x = 0;
    let blur = 0;
    const addBreak = (at: number, lineEnd: number, lineStart: number) => {
      lineEnds[at] = lineEnd;
      lineStarts[at] = lineStart;
      blurs[at] = blur;
    };
    const addSquares = (end: number) => {
      for (; reached < end; reached += 1) {
        const lineEnd = /[ \n]/.test(text[reached] as string) ? x : x + em;
        x += text[reached] === "\n" ? LINE_FEED_PX : text[reached] === " " ? blankWidth : em;
        addBreak(reached + 1, lineEnd, x);
      }
    };

    addBreak(0, 0, 0);
    for (const { start, end, inset, words } of findInsets(text)) {
      addSquares(start);
      // A single square between two insets belongs to both.
      if (reached > start) x -= em;
      lineEnds.fill(Number.POSITIVE_INFINITY, start + 1, end);
      const { width, breaks, blur: ownBlur } = marksOf(inset, words) ?? UNKNOWN;
      blur += ownBlur;
      const addInsetBreak = ({ at, lineEnd, lineStart }: InsetBreak) => {
        let place = start + at;
        let wordsEnd = x;
        for (const { word, standIn, end: wordEnd } of words) {
          if (wordEnd > at) break;
          place += word.length - standIn.length;
          wordsEnd += widthOf(word);
        }
        addBreak(place, wordsEnd + lineEnd, wordsEnd + lineStart);
      };
      addInsetBreak({ at: inset.length, lineEnd: width, lineStart: width });
      const insetEnd = lineStarts[end] as number;
      breaks.forEach(addInsetBreak);
      x = insetEnd;
      reached = end;
    }
    addSquares(text.length);

    return (start, width) => {
      // A page leaves out the blank that it would begin with.
      const first = text.slice(start).search(/[^ \u3000]/) + start;
      if (lineEnds[first] === Number.POSITIVE_INFINITY) return undefined;
      let end: number | undefined;
      for (let at = first + 1; at <= text.length; at += 1) {
        const excess = (lineEnds[at] as number) - (lineStarts[first] as number) - width;
        if (excess === Number.POSITIVE_INFINITY) continue;
        const doubt = LAYOUT_UNIT_PX + (blurs[at] as number) - (blurs[first] as number);
        if (Math.abs(excess) < doubt) return undefined;
        if (excess > 0) return end;
        end = at;
      }
      return end;
    };
  };
}

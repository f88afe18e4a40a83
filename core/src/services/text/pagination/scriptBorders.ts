import { firstIndexWhere } from "../sentences/sentences.ts";
import type { BreakLines } from "./layOutParagraph.ts";

const LATIN = "\\p{Script=Latin}";
const OTHER = `[\\p{L}--${LATIN}]`;
/**
 * A browser draws a mark with the script before it, so that it isn't kerned with a letter of another one: in "그는 ‘AI’"
 * the "A" keeps its distance from the mark, in "the ‘AI’" it doesn't.
 */
const BORDER = new RegExp(
  `[\\p{Ps}\\p{Pi}](?:(?=${LATIN})(?<=${OTHER}\\P{L}*)|(?=${OTHER})(?<=${LATIN}\\P{L}*))`,
  "gv",
);

/** Makes lines right that were broken by the widths of whole words, as if each of them were of one script. */
export function withScriptBorders(breakLines: BreakLines, widthOf: (text: string) => number): BreakLines {
  /** The measured distances, by the mark and its letter. */
  const distances = new Map<string, number>();
  const distanceOf = (pair: string) => {
    let distance = distances.get(pair);
    if (distance === undefined) {
      distance = widthOf(pair.slice(0, 1)) + widthOf(pair.slice(1)) - widthOf(pair);
      distances.set(pair, distance);
    }
    return distance;
  };

  return (text) => {
    const nextLine = breakLines(text);
    const borders = Array.from(text.matchAll(BORDER), ({ index }) => index);
    if (borders.length === 0) return nextLine;
    return (start, width) => {
      const end = nextLine(start, width);
      const [from, to] = [start, end].map((place) =>
        firstIndexWhere(borders.length, (at) => (borders[at] as number) >= place),
      );
      const missing = borders.slice(from, to).reduce((sum, at) => sum + distanceOf(text.slice(at, at + 2)), 0);
      return missing === 0 ? end : nextLine(start, width - missing);
    };
  };
}

import { looksLikeTitle } from "../sentences/headings.ts";

const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/**
 * How much of a paragraph its initial takes: the first letter, whole, with an opening quotation mark. 0 without a letter,
 * and for lines like the author's name, which aren't the beginning of the text.
 */
export function dropCapLength(text: string): number {
  if (looksLikeTitle(text)) return 0;
  const opening = /^\s*[\p{Ps}\p{Pi}"'¿¡]*(?=\p{L})/u.exec(text)?.[0].length;
  if (opening === undefined) return 0;
  const [letter] = graphemes.segment(text.slice(opening, opening + 32));
  return opening + (letter?.segment.length ?? 0);
}

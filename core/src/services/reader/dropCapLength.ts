const graphemes = new Intl.Segmenter(undefined, { granularity: "grapheme" });

/** How much of a text its initial takes: the first letter, whole, with an opening quotation mark; 0 without a letter. */
export function dropCapLength(text: string): number {
  const opening = /^\s*[\p{Ps}\p{Pi}"'¿¡]*(?=\p{L})/u.exec(text)?.[0].length;
  if (opening === undefined) return 0;
  const [letter] = graphemes.segment(text.slice(opening, opening + 32));
  return opening + (letter?.segment.length ?? 0);
}

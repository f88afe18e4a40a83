const SEPARATOR = "\n\n";

/** Chapters or pages as one text, parted by blank lines, with the offset at which each begins. */
export function joinTexts(texts: readonly string[]): { text: string; starts: number[] } {
  let next = 0;
  const starts = texts.map((text) => {
    const start = next;
    next += text.length + SEPARATOR.length;
    return start;
  });
  return { text: texts.join(SEPARATOR), starts };
}

import type { PdfLine } from "./pdfLine.ts";

const INITIAL = /^["'\p{Pi}\p{Pf}\p{Ps}„¿¡]*\s?\p{Lu}['’]?$/u;
const LEAST_SIZE = 1.7;
/** The lines beside it begin within so many heights of their letters from its edge, and may reach over it by the second. */
const FARTHEST = 1;
const OVERLAP = 0.4;
/** One more line stands beside it if it is within this distance and begins at the same place. */
const LINE_STEP = 2;
const SAME_PLACE = 0.1;

/** `size` is in heights of the letters beside it. */
export const isInitial = (text: string, size = Number.POSITIVE_INFINITY): boolean =>
  size > LEAST_SIZE && text.length < 5 && INITIAL.test(text);

/**
 * The lines with the large letter that a chapter begins with at the head of its first line. Many programs draw it apart,
 * before anything else on the page. The lines beside it begin where it does: nothing is indented there.
 */
export function withInitials(lines: readonly PdfLine[]): PdfLine[] {
  const initials = lines.filter(({ text }) => isInitial(text));
  if (initials.length === 0) return [...lines];
  let joined = [...lines];
  for (const initial of initials) {
    const beside = joined.filter((line) => isBeside(line, initial)).sort((a, b) => a.position - b.position);
    const [first, last] = [beside[0], beside.at(-1)];
    if (!first || !last || first.initial) continue;
    // The room that the letter takes may reach below it.
    const below = joined.find((line) => isBelow(line, last));
    if (below) beside.push(below);
    joined = joined.flatMap((line) => {
      if (line === initial) return [];
      if (line === first) return { ...line, start: initial.start, initial: initial.text };
      return beside.includes(line) ? { ...line, start: initial.start } : line;
    });
  }
  return joined;
}

const isBelow = (line: PdfLine, { position, start, size }: PdfLine) =>
  line.position > position &&
  line.position < position + LINE_STEP * size &&
  Math.abs(line.start - start) < SAME_PLACE * size;

function isBeside(line: PdfLine, initial: PdfLine): boolean {
  const { size } = line;
  const gap = line.start - initial.end;
  return (
    initial.size > LEAST_SIZE * size &&
    gap > -OVERLAP * size &&
    gap < FARTHEST * size &&
    line.position > initial.position - initial.size &&
    line.position < initial.position + OVERLAP * size
  );
}

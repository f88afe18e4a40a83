import type { InkMark } from "#core/data/backend/records/ink.ts";
import type { Rect, WordRect } from "#core/text/pages/pageGeometry.ts";
import { type Page, pageDisplayToRaw, pageRawToDisplay } from "#core/text/pages/pages.ts";
import { authorsText } from "#core/text/sentences/authorsMarks.ts";
import { sentenceAtRawOffset } from "#core/text/sentences/sentences.ts";
import { leastBy } from "./recognizeInkGesture.ts";
import type { InkPoint } from "./strokes.ts";

/** Display offsets on the page. */
export interface DisplayRange {
  start: number;
  end: number;
}

export type RangeEnd = "start" | "end";

/** The range of a mark while one of its ends is being dragged. */
export interface RangeDraft extends DisplayRange {
  id: string;
}

/** The part of the mark that lies on the page. */
export function inkOverlapInDisplay({ rawStart, rawEnd }: InkMark, page: Page): DisplayRange {
  return { start: pageRawToDisplay(page, rawStart), end: pageRawToDisplay(page, rawEnd) };
}

export function touchesPage({ rawStart, rawEnd }: Pick<InkMark, "rawStart" | "rawEnd">, page: Page): boolean {
  return rawEnd > page.rawStart && rawStart < page.rawEnd;
}

/** Which ends of the mark lie on the page. */
export function endsOnPage({ rawStart, rawEnd }: InkMark, page: Page): Record<RangeEnd, boolean> {
  return { start: rawStart >= page.rawStart, end: rawEnd <= page.rawEnd };
}

/** The mark's range as it has to be drawn: while one of its ends is being dragged, that of the draft. */
export function markRangeWithDraft(mark: InkMark, page: Page, draft: RangeDraft | null) {
  return draft?.id === mark.id ? applyDisplayRangeToMark(mark, page, draft) : mark;
}

/** Gives the mark the edited range. An end that lies on another page stays where it is. */
export function applyDisplayRangeToMark(
  mark: InkMark,
  page: Page,
  { start, end }: DisplayRange,
): Pick<InkMark, "rawStart" | "rawEnd" | "exact"> {
  const ends = endsOnPage(mark, page);
  return {
    rawStart: ends.start ? pageDisplayToRaw(page, start) : mark.rawStart,
    rawEnd: ends.end ? pageDisplayToRaw(page, end) : mark.rawEnd,
    exact: ends.start && ends.end ? page.displayText.slice(start, end) : mark.exact,
  };
}

/** The units by which a range grows and shrinks. A segment that is broken over two lines counts once. */
export function rangeAtoms(segments: readonly WordRect[]): WordRect[] {
  return segments.filter(({ s }, at) => s !== segments[at - 1]?.s);
}

/** Moves one end of the range by some atoms, unless nothing would be left. */
export function nudgeRangeByAtoms(
  atoms: readonly WordRect[],
  range: DisplayRange,
  end: RangeEnd,
  step: number,
): DisplayRange {
  const isReached = end === "start" ? ({ s }: WordRect) => s >= range.start : ({ e }: WordRect) => e >= range.end;
  const found = atoms.findIndex(isReached);
  const from = found < 0 ? atoms.length - 1 : found;
  return withEndAt(range, end, atoms[Math.max(0, Math.min(atoms.length - 1, from + step))]);
}

/** Moves one end of the range to the atom nearest to a point. */
export function rangeEndAtPoint(
  atoms: readonly WordRect[],
  range: DisplayRange,
  end: RangeEnd,
  point: InkPoint,
): DisplayRange {
  return withEndAt(range, end, atomAtPoint(atoms, point));
}

function withEndAt(range: DisplayRange, end: RangeEnd, atom: WordRect | undefined): DisplayRange {
  if (!atom) return range;
  const next = end === "start" ? { start: atom.s, end: range.end } : { start: range.start, end: atom.e };
  return next.start < next.end ? next : range;
}

function atomAtPoint(atoms: readonly WordRect[], { x, y }: InkPoint): WordRect | undefined {
  if (atoms.every(({ b }) => y > b)) return atoms.at(-1);
  if (atoms.every(({ t }) => y < t)) return atoms[0];
  const below = ({ t, b }: WordRect) => Math.max(t - y, 0, y - b);
  const nearest = Math.min(...atoms.map(below));
  const line = atoms.filter((atom) => below(atom) === nearest);
  return leastBy(line, ({ l, r }) => Math.max(l - x, 0, x - r));
}

export function pointInRects(rects: readonly Rect[], { x, y }: InkPoint): boolean {
  return rects.some((rect) => x >= rect.x && x <= rect.x + rect.w && y >= rect.y && y <= rect.y + rect.h);
}

/** The text of the sentence in which the mark begins. */
export function markQuoteText({ rawStart, exact }: Pick<InkMark, "rawStart" | "exact">, page: Page | null): string {
  const sentence = page && sentenceAtRawOffset(page.sentences, rawStart);
  return (sentence && authorsText(sentence).trim()) || exact;
}

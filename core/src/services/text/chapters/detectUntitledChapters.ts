import type { TocEntry } from "#core/data/backend/records/books.ts";
import { endsSentence } from "../sentences/lines.ts";
import { looksLikeTitle } from "./headings.ts";
import { FEWEST_CHAPTERS, type Line, type LineIndex, lineAt, nextText } from "./lineIndex.ts";

/** Shorter texts are stories, in which a gap parts two scenes. */
const SHORTEST_BOOK = 100_000;
/** Gaps between chapters have at least so many letters between them on average. More frequent ones part paragraphs. */
const SHORTEST_STRETCH = 1500;
/** What is shorter and stands between two gaps is a letter or a poem. */
const SHORTEST_CHAPTER = 2000;
/** The first words of a text, up to the end of one, without the marks behind it. */
const FIRST_WORDS = /^.{1,34}(?<=[\p{L}\p{N}])(?![\p{L}\p{M}\p{N}])/u;
/** Tells that a title only quotes the beginning of the text. */
export const QUOTED = "…";

/**
 * Chapters whose titles are missing, as in many texts that were made for research: only a gap larger than others is left
 * of them. They are named by their first words.
 */
export function detectUntitledChapters({ lines }: LineIndex): Omit<TocEntry, "level">[] {
  const textEnd = lines.at(-1)?.charOffset ?? 0;
  if (textEnd < SHORTEST_BOOK) return [];
  const gaps = gapsOf(lines);
  const sizes = [...new Set(gaps.map(({ blanks }) => blanks))].sort((a, b) => a - b);
  const starts = sizes
    .map((size) => gaps.filter(({ blanks }) => blanks >= size).map(({ at }) => at))
    .filter(({ length }) => length * SHORTEST_STRETCH <= textEnd);
  const found = starts.map((places) => chaptersAmong(lines, places));
  // Where most chapters have the largest gaps, smaller ones part scenes.
  const fewest = Math.max(FEWEST_CHAPTERS, (found[0]?.length ?? 0) / 2);
  const chapters = found.findLast(({ length }) => length >= fewest) ?? [];
  return chapters.flatMap((line) => {
    const next = lines[lineAt(lines, line.charOffset) + 1]?.text ?? "";
    if (looksLikeTitle(line.text) && !/[.!?…]$/.test(line.text) && /^\P{L}*[\p{Lu}\p{Lo}]/u.test(next)) {
      return { title: line.text, charOffset: line.charOffset };
    }
    // What stands in italics may have a line of its own.
    const text = `${line.text} ${next}`;
    const words = FIRST_WORDS.exec(text)?.[0];
    return words ? { title: words + QUOTED, charOffset: line.charOffset } : [];
  });
}

/** The lines that follow blank ones. */
function gapsOf(lines: readonly Line[]): { at: number; blanks: number }[] {
  const gaps: { at: number; blanks: number }[] = [];
  let blanks = 0;
  for (const [at, { text }] of lines.entries()) {
    if (text !== "" && blanks > 0) gaps.push({ at, blanks });
    blanks = text === "" ? blanks + 1 : 0;
  }
  return gaps;
}

/** Those with a long stretch of text on both sides, the first lines of the book among them. */
function chaptersAmong(lines: readonly Line[], places: readonly number[]): Line[] {
  const first = nextText(lines, -1, 1);
  const starts = [first, ...places.filter((at) => at > first)];
  const offsetOf = (start: number) => lines[starts[start] ?? lines.length - 1]?.charOffset ?? 0;
  const isLong = (start: number) => offsetOf(start + 1) - offsetOf(start) >= SHORTEST_CHAPTER;
  return starts.flatMap((at, start) => {
    const line = lines[at];
    if (!line || !isLong(start) || /^\p{Ll}/u.test(line.text)) return [];
    const isBeginning = start === 0 || (isLong(start - 1) && endsSentence(lines[nextText(lines, at, -1)]?.text ?? ""));
    return isBeginning ? [line] : [];
  });
}

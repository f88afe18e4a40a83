import { firstIndexWhere } from "../sentences/sentences.ts";
import { alignDisplayToSource } from "./alignText.ts";

export interface Correction {
  paragraphIdx: number;
  text: string;
  originalText: string;
}

/** A piece of a paragraph, and what a reader has made of it. */
interface Edit {
  paragraph: number;
  from: number;
  to: number;
  text: string;
}

/** These are the same however a text is cut, which blanks, line feeds and hyphens aren't. */
const LETTERS = /[\p{L}\p{N}]+/gu;
const OTHERS = /[^\p{L}\p{N}]+/gu;
const BROKEN_WORD = /(\p{L}+)-\n(\p{L}+)/gu;

/**
 * Carries corrections over to the paragraphs that hold their text now: there may be several where there was one, or more
 * text in one. `paragraphs` are their texts as the page shows them. What isn't found is given back.
 */
export function recutCorrections(
  paragraphs: ReadonlyMap<number, string>,
  corrections: readonly Correction[],
): { recut: Correction[]; lost: Correction[] } {
  const numbers = [...paragraphs.keys()];
  const texts = [...paragraphs.values()];
  const letters = texts.map(lettersOf);
  const starts = [0];
  for (const { length } of letters) starts.push((starts.at(-1) as number) + length);
  const book = letters.join("");

  const edits = corrections.map((correction) => {
    const near =
      starts[firstIndexWhere(numbers.length, (at) => (numbers[at] as number) >= correction.paragraphIdx)] ?? 0;
    const start = nearestPlace(book, lettersOf(correction.originalText), near);
    return start < 0 ? [] : editsOf(correction, texts, starts, start);
  });
  const byParagraph = Map.groupBy(edits.flat(), ({ paragraph }) => paragraph);
  return {
    recut: Array.from(byParagraph, ([paragraph, ofParagraph]) => {
      const originalText = texts[paragraph] as string;
      const fromTheEnd = ofParagraph.sort((one, other) => other.from - one.from);
      const text = fromTheEnd.reduce(
        (all, edit) => all.slice(0, edit.from) + edit.text + all.slice(edit.to),
        originalText,
      );
      return { paragraphIdx: numbers[paragraph] as number, text, originalText };
    }),
    lost: corrections.filter((_, at) => edits[at]?.length === 0),
  };
}

const lettersOf = (text: string): string => text.replace(OTHERS, "");

/** Where in a text its letters stand. */
const placesOf = (text: string): number[] =>
  Array.from(text.matchAll(LETTERS), ({ 0: { length }, index }) =>
    Array.from({ length }, (_, at) => index + at),
  ).flat();

function nearestPlace(book: string, wanted: string, near: number): number {
  let nearest = -1;
  for (let at = wanted === "" ? -1 : book.indexOf(wanted); at >= 0; at = book.indexOf(wanted, at + 1)) {
    if (nearest < 0 || Math.abs(at - near) < Math.abs(nearest - near)) nearest = at;
  }
  return nearest;
}

/** What a correction changes in each of the paragraphs. `start` counts the letters of the book. */
function editsOf(
  { text, originalText }: Correction,
  paragraphs: readonly string[],
  starts: readonly number[],
  start: number,
): Edit[] {
  const source = alignDisplayToSource(originalText, text);
  const inNewText = (place: number) => firstIndexWhere(source.length, (at) => (source[at] as number) >= place);
  const places = placesOf(originalText);
  const end = start + places.length;
  const tail = originalText.slice((places.at(-1) as number) + 1).trimEnd();
  const edits: Edit[] = [];
  let before = 0;
  let paragraph = firstIndexWhere(starts.length, (at) => (starts[at] as number) > start) - 1;
  for (; (starts[paragraph] as number) < end; paragraph += 1) {
    const shown = paragraphs[paragraph] as string;
    const shownPlaces = placesOf(shown);
    const shownStart = starts[paragraph] as number;
    const shownEnd = shownStart + shownPlaces.length;
    const from = start > shownStart ? (shownPlaces[start - shownStart] as number) : 0;
    const to = end > shownEnd ? shown.length : afterTail(shown, shownPlaces[end - shownStart - 1] as number, tail);
    const after =
      end > shownEnd ? afterMarks(originalText, places[shownEnd - start - 1] as number) : originalText.length;
    const corrected = text.slice(inNewText(before), after < originalText.length ? inNewText(after) : undefined).trim();
    if (corrected !== originalText.slice(before, after).trim()) {
      const piece = shown.slice(from, to);
      const [indent = ""] = /^\s*/.exec(piece) ?? [];
      edits.push({ paragraph, from, to, text: indent + inLinesOf(piece, corrected) });
    }
    before = after;
  }
  return edits;
}

/** Where a correction ends that had this behind its last letter. */
function afterTail(text: string, letter: number, tail: string): number {
  return letter + 1 + (text.startsWith(tail, letter + 1) ? tail.length : 0);
}

/** Where the marks end that stand close behind a letter. */
function afterMarks(text: string, letter: number): number {
  const marks = /[^\p{L}\p{N}\s]*/uy;
  marks.lastIndex = letter + 1;
  return letter + 1 + (marks.exec(text)?.[0].length ?? 0);
}

/** What was corrected in a text with line feeds that the page has no more. */
function inLinesOf(shown: string, corrected: string): string {
  if (shown.includes("\n")) return corrected;
  return corrected
    .replace(BROKEN_WORD, (_, start: string, end: string) =>
      shown.includes(start + end) ? start + end : `${start}-${end}`,
    )
    .replace(/\s*\n\s*/g, " ");
}

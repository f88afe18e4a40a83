import { NUMBER_OR_SIGN } from "../../lineText.ts";
import type { PlacedLine } from "./placeInColumns.ts";

/** Letters of a program are at most so many times as wide as high. Wider ones are Chinese and Japanese. */
const WIDEST_LETTERS = 0.7;
const SAME_WIDTH = 0.002;
const SHORTEST_LINE = 12;
const FEWEST_LINES = 3;
/** So many lines must have letters that are all as wide. Where several blanks stand in a line, its letters seem wider. */
const LEAST_EVEN = 0.5;
/** If more of a book's lines have such letters, they are typewritten prose. */
const MOST_LINES = 0.5;
const LEAST_SIGNS = 0.05;
/** Comments and commands always have a line of their own. */
const OWN_LINE = /^(?:#|\/\/|[$>]\s)/;
/** What stands on both sides of a line end within a sentence. */
const WORDS = /^[\p{L}\s'’,-]*$/u;
const WORDS_CHARS = 20;
const SHORTEST_PROSE = 40;

/** How far the lines reach that are set in the letters of programs, all as wide, by font and page. */
export type Listings = ReadonlyMap<string, readonly number[]>;

export function findListings(lines: readonly PlacedLine[]): Listings {
  const byFont = Map.groupBy(lines, ({ font }) => font);
  const listings = new Map<string, number[]>();
  for (const [font, own] of byFont) {
    if (!font || own.length > lines.length * MOST_LINES || !haveEvenLetters(own) || !areOfPrograms(own)) continue;
    const ends: number[] = [];
    for (const { page, end } of own) ends[page] = Math.max(ends[page] ?? end, end);
    listings.set(font, ends);
  }
  return listings;
}

function haveEvenLetters(lines: readonly PlacedLine[]): boolean {
  const widths = lines
    .filter(({ text }) => text.length >= SHORTEST_LINE)
    .map((line) => letterWidth(line) / line.size)
    .sort((a, b) => a - b);
  const usual = widths[widths.length >> 1] ?? Number.POSITIVE_INFINITY;
  const even = widths.filter((width) => Math.abs(width - usual) < SAME_WIDTH);
  return usual < WIDEST_LETTERS && even.length >= Math.max(FEWEST_LINES, widths.length * LEAST_EVEN);
}

function areOfPrograms(lines: readonly PlacedLine[]): boolean {
  const written = lines.map(({ text }) => text).join("");
  return (written.match(NUMBER_OR_SIGN)?.length ?? 0) > written.length * LEAST_SIGNS;
}

const letterWidth = ({ start, end, text }: PlacedLine) => (end - start) / text.length;

/** Whether a line of a program ends before another one, though the next word had room in it. */
export function endsLineOfListing(before: PlacedLine, line: PlacedLine, listings: Listings): boolean {
  const end = before.font && line.font === before.font ? listings.get(before.font)?.[before.page] : undefined;
  if (end === undefined) return false;
  if (OWN_LINE.test(line.text)) return true;
  const [word = ""] = line.text.split(" ", 1);
  return !isTypewritten(before.text, line.text) && before.end + (word.length + 1) * letterWidth(before) <= end;
}

/** Prose in such letters, as of a licence, has lines that its author ended by hand. */
const isTypewritten = (before: string, line: string): boolean =>
  before.length > SHORTEST_PROSE && WORDS.test(before.slice(-WORDS_CHARS)) && WORDS.test(line.slice(0, WORDS_CHARS));

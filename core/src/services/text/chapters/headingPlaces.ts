import { firstIndexWhere } from "../sentences/sentences.ts";
import { QUOTED } from "./detectUntitledChapters.ts";
import { FEWEST_CHAPTERS } from "./lineIndex.ts";
import { type ChapterSources, withStoredChanges } from "./tocResolution.ts";

const LETTERS = /[\p{L}\p{N}]/gu;
/** Blanks, line feeds, marks and the numbers of notes may differ between a title and the text. */
const OTHERS = /(?:(?<=[\p{L}\p{N}])\[\d+\]|[^\p{L}\p{N}]){0,200}/uy;

/** "Chapter 3" may stand above the title, in a line of its own or in two. */
const MOST_LINES = 3;
const LONGEST_HEADING = 300;
const LONGEST_NUMBER = 20;
const NUMBER = /^(?:\d+|[IVXLC]+)[.:)]\s+/;
/** "4.13.2. " in the text, which the contents of a file often leave out. */
const SECTION_NUMBER = /^(?:\p{Lu}\.)?(?:\d{1,3}\.)*\d{1,3}\.?[^\S\n]+/u;
const ELLIPSIS = /^(?:…|\.{3})/;

/** Where a chapter's heading begins in the raw text, and where its title ends. */
interface HeadingPlace {
  start: number;
  end: number;
}

/** The headings of the open book; undefined where they are only known by their words. */
let places: HeadingPlace[] | undefined;

export const hasContents = ({ stored }: ChapterSources): boolean => stored.length >= FEWEST_CHAPTERS;

/**
 * Has to be called before anything of a book is drawn or measured: the lines of its printed table of contents are no
 * headings.
 */
export function setHeadingPlaces(rawContent: string, sources: ChapterSources): void {
  const { stored, manual } = withStoredChanges(sources);
  const chapters = [
    ...stored.map(({ title, charOffset }) => ({ title, start: charOffset })),
    ...manual.map(({ title, rawStart }) => ({ title, start: rawStart })),
  ];
  const areKnown = hasContents(sources) && stored.every(({ charOffset }) => charOffset !== undefined);
  places = areKnown
    ? chapters
        .map(({ title, start = 0 }) => ({ start, end: titleEnd(rawContent, start, title) }))
        .sort((a, b) => a.start - b.start)
    : undefined;
}

/** How much of a stretch of the raw text is the heading of a chapter, or undefined when that isn't known. */
export function headingShare(rawStart: number, rawEnd: number): number | undefined {
  if (!places) return undefined;
  const known = places;
  const place = known[firstIndexWhere(known.length, (at) => (known[at] as HeadingPlace).end > rawStart)];
  if (!place || place.start >= rawEnd) return 0;
  return (Math.min(place.end, rawEnd) - Math.max(place.start, rawStart)) / (rawEnd - rawStart);
}

/** Whether the book itself has begun, below what is printed in front of its first chapter. */
export const isBehindFirstHeading = (rawStart: number): boolean => rawStart > (places?.[0]?.start ?? rawStart);

/** Whether a chapter without a title begins in a stretch of the raw text: its first words aren't one. */
export function beginsUntitled(rawStart: number, rawEnd: number): boolean {
  return places?.some(({ start, end }) => start === end && start >= rawStart && start < rawEnd) ?? false;
}

/**
 * Where a chapter's heading ends. Its number and its title may stand in two paragraphs, and a file's table of contents may
 * name one of them alone.
 */
function titleEnd(rawContent: string, start: number, title: string): number {
  if (title.endsWith(QUOTED)) {
    const end = matchEnd(rawContent, start, title);
    return ELLIPSIS.test(rawContent.slice(end, end + 3)) ? end : start;
  }
  const above = [...rawContent.slice(start, start + LONGEST_HEADING).matchAll(/\S.*/g)].slice(0, MOST_LINES);
  const titles = [title, title.replace(NUMBER, "")].map(lettersIn);
  const own = above.find(([line]) => titles.includes(lettersIn(line)));
  const number = SECTION_NUMBER.exec(rawContent.slice(start, start + LONGEST_NUMBER))?.[0] ?? "";
  const end = own
    ? start + own.index + own[0].length
    : Math.max(matchEnd(rawContent, start, title), matchEnd(rawContent, start + number.length, title));
  return Math.max(end, start + 1);
}

function matchEnd(rawContent: string, start: number, title: string): number {
  let end = start;
  for (const [letter] of title.matchAll(LETTERS)) {
    OTHERS.lastIndex = end;
    const next = end + (OTHERS.exec(rawContent)?.[0].length ?? 0);
    if (rawContent.charAt(next).toLowerCase() !== letter.toLowerCase()) break;
    end = next + 1;
  }
  return end;
}

const lettersIn = (text: string) => text.match(LETTERS)?.join("").toLowerCase() ?? "";

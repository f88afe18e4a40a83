import { firstIndexWhere } from "../sentences/sentences.ts";
import { type ChapterSources, withStoredChanges } from "./tocResolution.ts";

/** A table of contents with fewer leaves chapters out. */
export const FEWEST_CHAPTERS = 3;
/** Blanks, line feeds and marks may differ between a title and the text. */
const LETTER = /[\p{L}\p{N}]/u;

/** From where a chapter's heading stands in the raw text to where its title ends. */
interface HeadingPlace {
  start: number;
  end: number;
}

/** Of the open book; undefined for one whose headings are only known by their words. */
let places: HeadingPlace[] | undefined;

export const hasContents = ({ stored }: ChapterSources): boolean => stored.length >= FEWEST_CHAPTERS;

/** To be told before anything of a book is drawn or measured: the lines of its printed table of contents are no headings. */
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

/** The number of a chapter and its title may stand in two paragraphs. */
function titleEnd(rawContent: string, start: number, title: string): number {
  let end = start;
  for (const letter of title) {
    if (!LETTER.test(letter)) continue;
    let next = end;
    while (next < rawContent.length && !LETTER.test(rawContent.charAt(next))) next += 1;
    if (rawContent.charAt(next).toLowerCase() !== letter.toLowerCase()) break;
    end = next + 1;
  }
  return Math.max(end, start + 1);
}

import type { TocEntry } from "#core/data/backend/records/books.ts";
import { tocMarkerPatterns } from "../chapters/chapterPatterns.ts";
import { isNumberAlone } from "../chapters/detectNumberedHeadings.ts";
import { isFrontOrBackMatter } from "../chapters/frontMatter.ts";
import { beginsLikeChapter } from "../chapters/headings.ts";
import { FEWEST_CHAPTERS } from "../chapters/lineIndex.ts";
import { isChapterLabel } from "./chapterStart.ts";
import type { Heading } from "./htmlToText.ts";
import { plainLine } from "./markup.ts";

const LEVELS = [1, 2, 3, 4, 5, 6];
/** Chapters have at least so many letters on average. The sections of an article are shorter, and would each begin a page. */
const SHORTEST_CHAPTERS = 1500;
/** The chapters of a manual are listed though they are short, if it has so many letters. */
const SHORTEST_MANUAL = 10_000;
/** Headings with more letters between them on average name the parts of a book, which have chapters of their own. */
const LONGEST_CHAPTERS = 50_000;
/** A chapter has at least so many letters before the next heading. On a title page there are less. */
const LEAST_TEXT = 100;
/** The number of a section, such as "6.3.2.1. ". These are always listed: whoever numbers them refers to them. */
const SECTION_NUMBER = /^(?:\p{Lu}\.)?\d+(?:\.\d+)+\.?\s/u;
const GUTENBERG_START = /\*{3}\s*START OF/;

type TitledHeading = Heading & { title: string; end: number };

/** The chapters of a book whose file has no table of contents: the highest headings of which there are several. */
export function headingsToc(
  text: string,
  all: readonly Heading[],
  setApart: readonly number[],
): TocEntry[] | undefined {
  const headings = withoutTitlePage(titledHeadings(text, all, setApart));
  const top = LEVELS.find((level) => headings.filter((heading) => heading.level === level).length >= FEWEST_CHAPTERS);
  if (top === undefined) return undefined;
  const downTo = (lowest: number) => headings.filter(({ level }) => level >= top && level <= lowest);
  const lowest = LEVELS.find((level) => level >= top && downTo(level).length * LONGEST_CHAPTERS >= text.length) ?? 6;
  const areListed = ({ length }: readonly TitledHeading[]) => length * SHORTEST_CHAPTERS <= text.length;
  const chapters =
    [downTo(lowest), downTo(top)].find(areListed) ?? (text.length < SHORTEST_MANUAL ? undefined : downTo(top));
  if (!chapters) return undefined;
  const deepest = LEVELS.findLast((level) => chapters.some((chapter) => chapter.level === level)) ?? top;
  return downTo(6)
    .filter(({ level, title }) => level <= deepest || SECTION_NUMBER.test(title))
    .map(({ title, level, charOffset }) => ({ title, level: level - top + 1, charOffset }));
}

/** The number of a chapter takes the title below it, which may be no heading but look like one. */
function titledHeadings(text: string, headings: readonly Heading[], setApart: readonly number[]): TitledHeading[] {
  const places = new Set(headings.map(({ charOffset }) => charOffset));
  const likeTitles = new Set(setApart.filter((offset) => !places.has(offset)));
  const endOfParagraph = (from: number) => {
    const lineEnd = text.indexOf("\n\n", from);
    return lineEnd < 0 ? text.length : lineEnd + 2;
  };
  const bookStart = text.search(GUTENBERG_START);
  const titled: TitledHeading[] = [];
  for (const { level, charOffset, end: titleEnd } of headings.filter((heading) => heading.charOffset > bookStart)) {
    const ownEnd = endOfParagraph(Math.max(charOffset, titleEnd));
    const isNumbered = likeTitles.has(ownEnd) && isChapterLabel(plainLine(text.slice(charOffset, ownEnd)) ?? "");
    const below = isNumbered ? endOfParagraph(ownEnd) : ownEnd;
    const end = /\p{L}{2}/u.test(text.slice(ownEnd, below)) ? below : ownEnd;
    const title = plainLine(text.slice(charOffset, end)) ?? "";
    const before = titled.at(-1);
    if (before?.end === charOffset && isNumberAlone(before.title)) {
      titled[titled.length - 1] = { ...before, title: `${before.title} ${title}`, end };
    } else {
      titled.push({ level, charOffset, title, end });
    }
  }
  return titled;
}

/** What is left begins with the first heading that has text below it, or with the part of the book that it belongs to. */
function withoutTitlePage(headings: readonly TitledHeading[]): TitledHeading[] {
  const contents = tocMarkerPatterns();
  const isContents = ({ title }: TitledHeading) => contents.some((marker) => marker.test(title));
  // Then "By Jane Austen" isn't the first of them.
  const areNumbered = headings.filter(({ title }) => beginsLikeChapter(title)).length * 2 > headings.length;
  const first = headings.findIndex((heading, at) => {
    const next = headings[at + 1];
    const hasText = !next || next.charOffset > heading.end + LEAST_TEXT;
    const isTitle = !areNumbered || beginsLikeChapter(heading.title) || isFrontOrBackMatter(heading.title);
    return !isContents(heading) && hasText && isTitle;
  });
  const isPart = ({ level, title }: TitledHeading, at: number) =>
    beginsLikeChapter(title) ||
    (at === first - 1 &&
      level < headings[first]!.level &&
      headings.slice(first).some((other) => other.level === level));
  return headings.filter((heading, at) => !isContents(heading) && (at >= first || isPart(heading, at)));
}

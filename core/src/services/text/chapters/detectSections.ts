import type { TocEntry } from "#core/data/backend/records/books.ts";
import { numberOf } from "./detectNumberedHeadings.ts";
import { areChapters, FEWEST_CHAPTERS, type Line, type LineIndex, titleAt } from "./lineIndex.ts";

const TITLE_MAX_CHARS = 120;
/** A line with so many letters was full, so that its title may go on in the next one. */
const FULL_LINE = 55;
/** So many numbers may be missing between two sections: a heading may have been lost, or look like something else. */
const MOST_SKIPPED = 3;
/** "2.1 Setup", "B.1. Setup"; in a printed table of contents the number of the page stands behind. */
const SECTION =
  /^(\d{1,3}|[A-Z](?=\.\d))((?:\.\d{1,3}){0,4})[.:)]?\s+(?=\S*\p{L}|(?<=\.\d+\.\d+\.?\s+)\d+\s\S*\p{L})(?!.*(?:\.{3}|…|\s{2})\s*\d+$)/u;
const MAY_BE_SECTION = /^(?:\d|[A-Z]\.\d)/;
/** "Chapter 2. Setup", "Appendix B" */
const NUMBER_OF_CHAPTER = /^\p{L}+\s+(\d{1,3}|[IVXLC]+|[A-Z])(?![\p{L}\p{N}])/u;
/** Appendices are counted from here on, so that the first comes after any chapter. */
const APPENDICES = 1000;

interface Section {
  line: Line;
  at: number;
  /** [2, 1] for "2.1". */
  path: readonly number[];
  before: Section | undefined;
  /** How many sections belong to the count that ends here. */
  count: number;
}

/** The numbered sections of a manual, "2.1" below "2" or "Chapter 2", where these count through its whole text. */
export function detectSections({ lines, inTocBlock }: LineIndex, chapters: readonly TocEntry[]): TocEntry[] {
  const titles = new Map(chapters.map(({ title, charOffset }) => [charOffset, title]));
  // Then "2. Choose a language" is a step of something.
  const hasChapters = chapters.filter(({ title }) => chapterPath(title)).length >= FEWEST_CHAPTERS;
  const counts = new Counts();
  for (const [at, line] of lines.entries()) {
    // Most lines are neither.
    if (lines[at - 1]?.text || (!titles.has(line.charOffset) && !MAY_BE_SECTION.test(line.text))) continue;
    const title = titles.get(line.charOffset);
    const path = title === undefined ? sectionPath(line, inTocBlock) : chapterPath(title);
    if (path && (path.length > 1 || title !== undefined || !hasChapters)) counts.add({ line, at, path });
  }
  const sections = counts.longest();
  const deeper = sections.flatMap(({ line, path }) => (path.length > 1 ? [line] : []));
  if (!areChapters(deeper, lines)) return [];
  return sections
    .filter(({ line }) => !titles.has(line.charOffset))
    .map(({ line: { text, charOffset }, at, path }) => {
      const title = text.length < FULL_LINE ? text : (titleAt(lines, at) ?? text);
      return { title, level: path.length, charOffset };
    });
}

function sectionPath(line: Line, inTocBlock: LineIndex["inTocBlock"]): number[] | undefined {
  if (line.text.length > TITLE_MAX_CHARS || inTocBlock(line)) return undefined;
  const [, first = "", rest = ""] = SECTION.exec(line.text) ?? [];
  return first === "" ? undefined : [chapterNumber(first), ...rest.split(".").slice(1).map(Number)];
}

function chapterPath(title: string): number[] | undefined {
  const [, number] = NUMBER_OF_CHAPTER.exec(title) ?? [];
  return number === undefined ? undefined : [chapterNumber(number)];
}

function chapterNumber(number: string): number {
  const isLetter = /^[A-HJ-UWYZ]$/.test(number);
  return isLetter ? APPENDICES + number.charCodeAt(0) : (numberOf(number) ?? 0);
}

/** Finds the longest run of sections of which each is the next one after that before it. */
class Counts {
  /** The longest that ends with a path, and those that end with it or below it. */
  private readonly endingWith = new Map<string, Section>();
  private readonly endingBelow = new Map<string, Section>();
  private best: Section | undefined;

  add({ line, at, path }: Pick<Section, "line" | "at" | "path">): void {
    const before = this.before(path);
    if (!before && path.some((number) => number > 1)) return;
    const section = { line, at, path, before, count: (before?.count ?? 0) + 1 };
    const keep = (counts: Map<string, Section>, key: string) => {
      if (section.count >= (counts.get(key)?.count ?? 0)) counts.set(key, section);
    };
    keep(this.endingWith, path.join("."));
    for (const depth of path.keys()) keep(this.endingBelow, path.slice(0, depth + 1).join("."));
    if (section.count >= (this.best?.count ?? 0)) this.best = section;
  }

  private before(path: readonly number[]): Section | undefined {
    const parent = path.slice(0, -1);
    const last = path.at(-1) ?? 0;
    if (last <= 1 && parent.length > 0) return this.endingWith.get(parent.join(".")) ?? this.before(parent);
    if (parent.length === 0 && last > APPENDICES) return this.best;
    const siblings = Array.from({ length: MOST_SKIPPED }, (_, skipped) => [...parent, last - 1 - skipped].join("."));
    return siblings
      .flatMap((key) => this.endingBelow.get(key) ?? [])
      .reduce<Section | undefined>((most, one) => (most && most.count >= one.count ? most : one), undefined);
  }

  longest(): Section[] {
    const sections: Section[] = [];
    for (let section = this.best; section; section = section.before) sections.push(section);
    return sections.reverse();
  }
}

import { endsSentence } from "../sentences/lines.ts";
import { areChapters, FEWEST_CHAPTERS, type Line, type LineIndex, nextText, standsAlone } from "./lineIndex.ts";

const BODY_RUN_LINES = 3;
const BODY_RUN_CHARS = 50;
const BODY_RUN_WINDOW = 6;
const BODY_WITHIN_LINES = 20;
const HEADING_MAX_CHARS = 40;
/** At most so many titles stand above the same text, such as "The Siblings", "The Captain" and "In 1647". */
const MOST_TITLES_TOGETHER = 3;
/** Chapters have at least so many letters on average. Lines that follow one another faster belong to lists and poems. */
const SHORTEST_CHAPTERS = 1500;
const STOP = /[.…]$/;

/** A title in a script without capitals, which is told by having no marks. */
const WITHOUT_CAPITALS = /^[\p{Lo}\p{Lm}\p{M}\p{N}\s・〔〕]*\p{Lo}[\p{Lo}\p{Lm}\p{M}\p{N}\s・〔〕]*$/u;

/** Short lines with a capital and free space around them, each followed by running text. */
export function detectIsolatedTitles(index: LineIndex): Line[] {
  const titles = isolatedTitles(index);
  return areChapters(titles, index.lines) ? titles : [];
}

function isolatedTitles(index: LineIndex): Line[] {
  const { lines } = index;
  const bodyStart = findBodyRun(lines, 0, lines.length);
  if (bodyStart === null) return [];
  const titles = titlesAfter(index, bodyStart + BODY_RUN_LINES);
  // Some texts have one blank line everywhere.
  if (!titles.some(({ hasMoreRoom }) => hasMoreRoom)) {
    const isText = titles.length * SHORTEST_CHAPTERS > (lines.at(-1)?.charOffset ?? 0);
    return isText ? [] : [...titleAbove(index, bodyStart), ...titles.map(({ line }) => line)];
  }
  const chapters = titles.filter(({ hasMoreRoom, isOfPart }) => hasMoreRoom || isOfPart).map(({ line }) => line);
  // Where most titles have no full stop, a line with one is a sentence between two parts of a chapter.
  const withoutStop = chapters.filter(({ text }) => !STOP.test(text));
  return [...titleAbove(index, bodyStart), ...(withoutStop.length > chapters.length / 2 ? withoutStop : chapters)];
}

interface Title {
  line: Line;
  /** Whether there is more room around it than around a paragraph. */
  hasMoreRoom: boolean;
  /** Whether it names a part of the book, or the part's first chapter. */
  isOfPart: boolean;
}

function titlesAfter(index: LineIndex, from: number): Title[] {
  const { lines, hasBlankLines, isSetApart, inTocBlock } = index;
  const ofParts = new Set(hasBlankLines ? [] : titlesOfParts(lines));
  const titles: Title[] = [];
  for (const [at, line] of lines.entries()) {
    if (at < from || line.text === "" || line.text.length > HEADING_MAX_CHARS) continue;
    const before = blankLines(lines, at, -1);
    if (before < 1 || blankLines(lines, at, 1) < 1 || inTocBlock(line)) continue;
    const [isApart, isOfPart] = [isSetApart(line), ofParts.has(line)];
    const hasRoom = before === 2 || !hasBlankLines;
    const isAlone = before >= 3 || isApart || isOfPart || (hasRoom && !STOP.test(line.text) && !isInVerse(lines, at));
    if (!isHeadingLike(line.text, isAlone)) continue;
    if (findBodyRun(lines, at + 1, Math.min(lines.length, at + BODY_WITHIN_LINES)) === null) continue;
    // The first chapter of a part stands right below its title.
    const above = titles.at(-1);
    const isBelowPart =
      above?.hasMoreRoom === true &&
      above.line === lines[at - before - 1] &&
      !isShortAndAlone(lines, nextText(lines, at, 1));
    titles.push({ line, hasMoreRoom: before > 1 || isApart || isBelowPart, isOfPart });
  }
  return titles;
}

/** The title of the first chapter, among the lines of the title page. */
function titleAbove({ lines, hasBlankLines, isSetApart }: LineIndex, bodyStart: number): Line[] {
  const text = lines.findIndex((line, at) => at >= bodyStart && line.text.length > HEADING_MAX_CHARS);
  const at = nextText(lines, text, -1);
  const title = lines[at];
  if (!title || at >= bodyStart + BODY_RUN_LINES || !standsAlone(lines, at)) return [];
  const isApart = blankLines(lines, at, -1) >= 3 || !hasBlankLines || isSetApart(title);
  return isHeadingLike(title.text, isApart) ? [title] : [];
}

/** Each with that of the part's first chapter below it. A few lines of verse may look the same, but not again and again. */
function titlesOfParts(lines: readonly Line[]): Line[] {
  const groups: Line[][] = [[]];
  for (const [at, line] of lines.entries()) {
    if (line.text === "") continue;
    if (isShortAndAlone(lines, at)) groups.at(-1)?.push(line);
    else if (groups.at(-1)?.length) groups.push([]);
  }
  const isTitle = ({ text }: Line) => isHeadingLike(text, true) && !endsSentence(text);
  const parts = groups.filter(
    (group) => group.length > 1 && group.length <= MOST_TITLES_TOGETHER && group.every(isTitle),
  );
  return parts.length < FEWEST_CHAPTERS ? [] : parts.flat();
}

/** Whether a line is one of several short ones that stand alone, as those of a poem or a letter do. */
function isInVerse(lines: readonly Line[], at: number): boolean {
  return ([1, -1] as const).some((step) => isShortAndAlone(lines, nextText(lines, at, step)));
}

function isShortAndAlone(lines: readonly Line[], at: number): boolean {
  return standsAlone(lines, at) && (lines[at]?.text.length ?? 0) <= HEADING_MAX_CHARS;
}

/** Where running text begins before `bound`: a few lines close together that hold enough. */
function findBodyRun(lines: readonly Line[], from: number, bound: number): number | null {
  for (let start = from; start < bound; start += 1) {
    if (lines[start]?.text === "") continue;
    const filled = lines.slice(start, Math.min(bound, start + BODY_RUN_WINDOW)).filter((line) => line.text !== "");
    const chars = filled.reduce((sum, line) => sum + line.text.length, 0);
    if (filled.length >= BODY_RUN_LINES && chars >= BODY_RUN_CHARS) return start;
  }
  return null;
}

function blankLines(lines: readonly Line[], from: number, step: 1 | -1): number {
  let count = 0;
  while (lines[from + step * (count + 1)]?.text === "") count += 1;
  return count;
}

function isHeadingLike(text: string, isStronglyIsolated: boolean): boolean {
  if (text.length < 2 || text.length > HEADING_MAX_CHARS) return false;
  if (/^[*—–\-"“«‘([]|[,;:—–\-»”’]$|["“”‚„]/.test(text)) return false;

  const letters = text.match(/\p{L}/gu) ?? [];
  if (letters.length < Math.max(2, Math.floor(text.length / 2))) return false;
  if (isStronglyIsolated && WITHOUT_CAPITALS.test(text)) return true;
  const isUpper = (letter: string | undefined) => /^\p{Lu}/u.test(letter ?? "");
  if (letters.every(isUpper)) return true;
  if (!isUpper(letters[0])) return false;

  if (isStronglyIsolated) return true;
  if (/[.?!…]$/.test(text)) return false;
  const words = text.split(/\s+/);
  // "The harbour. From a drawing" belongs to a picture.
  if (/[.!?]\s/.test(text)) return false;
  return words.length === 1 || words.every((word) => isUpper(word) || [...word].length <= 3);
}

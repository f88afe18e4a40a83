import type { TocEntry } from "#core/data/backend/records/books.ts";
import { isNumberAlone } from "./detectNumberedHeadings.ts";
import { FEWEST_CHAPTERS, type Line, lineAt, nextText, titleAt, titleWords } from "./lineIndex.ts";

/** At least so many chapters of a kind have a title below their number. Where they have none, some begin with a short line. */
const LEAST_TITLED_SHARE = 0.8;
const TITLE_MAX_CHARS = 60;
const WIDEST_SCREEN = 100;
const LONGEST_VERSE = 50;
/** A heading with more words than "Chapter 7" or "Erstes Kapitel" has its title already. */
const MOST_WORDS_WITH_NUMBER = 2;
/** One sentence at most, and in Chinese or Japanese none; "D. Gloria." is none either. */
const TITLE =
  /^["'«“„‘¿¡_]*[\p{Lu}\p{Lo}\p{N}](?!.*(?:\p{L}{4}|\P{L})[.!?…]\s.*[.!?…]["'”»]*$)(?!.*(?:[,;:，；：、」』]$|。|[！？…]”$))/u;

/** Gives chapters that are known by a number alone the titles that stand below it, if nearly all have one. */
export function withTitlesBelow(
  entries: readonly TocEntry[],
  lines: readonly Line[],
  isHeadingLine: (text: string) => boolean,
): TocEntry[] {
  const places = new Set(entries.map(({ charOffset }) => charOffset));
  const kindOf = kindTest(entries);
  const headings = entries.flatMap((entry) => {
    const { title, charOffset } = entry;
    const at = lineAt(lines, charOffset);
    const heading = lines[at]?.text ?? "";
    const kind = kindOf(heading);
    // Titles that a printed table of contents lists were found with the numbers above them.
    if (entry.level > 0 && title !== heading && title.startsWith(`${heading} `)) return { entry, kind, title };
    const isNumber =
      isNumberAlone(title) || (titleWords(title).length <= MOST_WORDS_WITH_NUMBER && isHeadingLine(title));
    // Below a part stands its first chapter.
    if (!isNumber || heading !== title || places.has(lines[nextText(lines, at, 1)]?.charOffset)) return [];
    const text = titleBelow(lines, at);
    const isTitle = text !== undefined && TITLE.test(text);
    return { entry, kind, title: isTitle ? `${title} ${text.replaceAll("_", "")}` : undefined };
  });
  const titles = new Map<TocEntry, string>();
  // "Dritte Geschichte" may have a title where "Drittes Bild" has none.
  for (const ofKind of Map.groupBy(headings, ({ kind }) => kind).values()) {
    const titled = ofKind.filter(({ title }) => title !== undefined);
    if (titled.length < FEWEST_CHAPTERS || titled.length < ofKind.length * LEAST_TITLED_SHARE) continue;
    for (const { entry, title } of titled) titles.set(entry, title as string);
  }
  return entries.map((entry) => ({ ...entry, title: titles.get(entry) ?? entry.title }));
}

/** The word that a heading has in common with most others, such as "chapter"; none for a number alone. */
function kindTest(entries: readonly TocEntry[]): (heading: string) => string {
  const wordsOf = (text: string) =>
    titleWords(text).filter((word) => /^(?![ivxlcdm]+$)\p{L}{3,}$/u.test(word) && !isNumberAlone(word));
  const counts = new Map<string, number>();
  for (const { title } of entries) {
    for (const word of new Set(wordsOf(title))) counts.set(word, (counts.get(word) ?? 0) + 1);
  }
  return (heading) => {
    const words = wordsOf(heading).filter((word) => (counts.get(word) ?? 0) > 1);
    return words.reduce((most, word) => ((counts.get(word) ?? 0) > (counts.get(most) ?? 0) ? word : most), "");
  };
}

function titleBelow(lines: readonly Line[], number: number): string | undefined {
  const at = nextText(lines, number, 1);
  const [line = "", next = ""] = [lines[at]?.text, lines[at + 1]?.text];
  const isShort = line.length <= TITLE_MAX_CHARS;
  // Where each line is a paragraph, there may be no blank line below a title.
  if (isShort && next.length > WIDEST_SCREEN) return line;
  if (at === number + 1) return (isShort && next === "") || isInCapitals(line) ? titleAt(lines, at) : undefined;
  const title = titleAt(lines, at);
  return title && isEpigraph(lines, at) ? undefined : title;
}

/** Verse, whose lines all begin with a capital, or words with the name of their author below them. */
function isEpigraph(lines: readonly Line[], from: number): boolean {
  const further: string[] = [];
  for (let at = from + 1; lines[at]?.text; at += 1) further.push(lines[at]?.text ?? "");
  if (further.length === 0) return false;
  const first = lines[from]?.text ?? "";
  const isVerse = first.length < LONGEST_VERSE && !isInCapitals(first) && further.every(beginsWithCapital);
  return isVerse || /^[—–-]/.test(further.at(-1) ?? "");
}

const beginsWithCapital = (line: string) => /^\P{L}*\p{Lu}/u.test(line);
const isInCapitals = (line: string) => /\p{Lu}{2}/u.test(line) && !/\p{Ll}/u.test(line);

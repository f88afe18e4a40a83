import type { TocEntry } from "#core/data/backend/records/books.ts";
import { firstIndexWhere } from "../sentences/sentences.ts";
import { isNumberAlone } from "./detectNumberedHeadings.ts";
import { type Line, nextText, titleAt, titleWords } from "./lineIndex.ts";

const FEWEST_TITLES = 3;
/** Where chapters have numbers alone, some begin with a short line all the same. */
const LEAST_TITLED_SHARE = 0.8;
const TITLE_MAX_CHARS = 60;
const WIDEST_SCREEN = 100;
const LONGEST_VERSE = 50;
/** "Chapter 7", "Erstes Kapitel", "第七章" */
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
  const titles = new Map<TocEntry, string>();
  let untitled = 0;
  let titled = 0;
  for (const entry of entries) {
    const { title, charOffset: place = 0 } = entry;
    const at = firstIndexWhere(lines.length, (line) => (lines[line] as Line).charOffset >= place);
    const isNumber =
      isNumberAlone(title) || (titleWords(title).length <= MOST_WORDS_WITH_NUMBER && isHeadingLine(title));
    const heading = lines[at]?.text ?? "";
    // Where the title stands in the next line, it was found with the number.
    if (entry.level > 0 && title !== heading && title.startsWith(`${heading} `)) titled += 1;
    if (!isNumber || heading !== title) continue;
    // Below a part stands its first chapter.
    if (places.has(lines[nextText(lines, at, 1)]?.charOffset)) continue;
    const text = titleBelow(lines, at);
    if (text && TITLE.test(text)) titles.set(entry, text);
    else untitled += 1;
  }
  titled += titles.size;
  if (titled < FEWEST_TITLES || titled < (titled + untitled) * LEAST_TITLED_SHARE) return [...entries];
  return entries.map((entry) => {
    const title = titles.get(entry);
    return title ? { ...entry, title: `${entry.title} ${title.replaceAll("_", "")}` } : entry;
  });
}

function titleBelow(lines: readonly Line[], number: number): string | undefined {
  const at = nextText(lines, number, 1);
  const [line = "", next = ""] = [lines[at]?.text, lines[at + 1]?.text];
  const isShort = line.length <= TITLE_MAX_CHARS;
  if (at === number + 1) return (isShort && next === "") || isInCapitals(line) ? titleAt(lines, at) : undefined;
  if (isEpigraph(lines, at)) return undefined;
  // Where each line is a paragraph, there may be no blank line below a title.
  return titleAt(lines, at) ?? (isShort && next.length > WIDEST_SCREEN ? line : undefined);
}

/** Verse, whose lines all begin with a capital, or words with the name of their author below them. */
function isEpigraph(lines: readonly Line[], from: number): boolean {
  const end = lines.findIndex(({ text }, at) => at > from && text === "");
  const further = lines.slice(from + 1, end < 0 ? undefined : end).map(({ text }) => text);
  if (further.length === 0) return false;
  const first = lines[from]?.text ?? "";
  const isVerse = first.length < LONGEST_VERSE && !isInCapitals(first) && further.every(beginsWithCapital);
  return isVerse || /^[—–-]/.test(further.at(-1) ?? "");
}

const beginsWithCapital = (line: string) => /^\P{L}*\p{Lu}/u.test(line);
const isInCapitals = (line: string) => /\p{Lu}{2}/u.test(line) && !/\p{Ll}/u.test(line);

import type { TocEntry } from "#core/data/backend/records/books.ts";
import { type LineIndex, nextText, standsAlone } from "./lineIndex.ts";

const FEWEST_CHAPTERS = 3;
const BEFORE_CHAPTERS =
  "preface|foreword|introduction|vorwort|vorrede|einleitung|préface|avant-propos|prefacio|prólogo|introducción|prefazione|" +
  "introduzione|prefácio|introdução|voorwoord|inleiding|förord|inledning|предисловие|введение|вступление";
const AFTER_CHAPTERS =
  "afterword|conclusion|postscript|nachwort|schluss|postface|epílogo|conclusión|conclusione|postfazione|conclusão|posfácio|" +
  "nawoord|efterord|заключение|послесловие";
const LONGEST = 20;
const [FRONT, BACK] = [BEFORE_CHAPTERS, AFTER_CHAPTERS].map((words) => new RegExp(`^(?:${words})\\.?$`, "iu"));

/** Adds what has no number and stands before the first chapter, or behind the beginning of the last one. */
export function withFrontMatter(
  chapters: readonly TocEntry[],
  { lines, inTocBlock }: LineIndex,
  level: number,
): TocEntry[] {
  if (chapters.length < FEWEST_CHAPTERS) return [...chapters];
  const [first = 0, last = 0] = [chapters[0]?.charOffset, chapters.at(-1)?.charOffset];
  const found = (from: number, to: number, title: RegExp | undefined) =>
    lines.flatMap((line, at) => {
      const { text, charOffset } = line;
      if (charOffset <= from || charOffset >= to || text.length > LONGEST || !title?.test(text)) return [];
      // "Conclusion" may be the title of the last chapter.
      const isTitle = standsAlone(lines, at) && lines[nextText(lines, at, -1)]?.charOffset !== from;
      return isTitle && !inTocBlock(line) ? { title: text, level, charOffset } : [];
    });
  return [...found(-1, first, FRONT), ...chapters, ...found(last, Number.POSITIVE_INFINITY, BACK)];
}

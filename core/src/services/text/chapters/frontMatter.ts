import type { TocEntry } from "#core/data/backend/records/books.ts";
import { FEWEST_CHAPTERS, type LineIndex, nextText, standsAlone } from "./lineIndex.ts";

const BEFORE_CHAPTERS =
  "preface|foreword|prologue|introduction|acknowledge?ments|author['’]s note|vorwort|vorrede|vorbemerkung|einleitung|prolog|préface|avant-propos|" +
  "prefacio|prólogo|introducción|prefazione|prologo|introduzione|prefácio|introdução|voorwoord|voorrede|voorbericht|inleiding|" +
  "proloog|förord|inledning|przedmowa|wstęp|предисловие|вместо предисловия|введение|вступление|пролог|от автора|передмова|" +
  "前言|自?序文?|はしがき|まえがき|はじめに|머리말|서문";
const AFTER_CHAPTERS =
  "afterword|epilogue|conclusion|postscript|acknowledge?ments|about the author|author['’]s note|notes?|nachwort|schluss|epilog|anmerkungen|postface|épilogue|notas|" +
  "epílogo|conclusión|postfazione|epilogo|conclusione|conclusão|posfácio|nawoord|naschrift|epiloog|efterord|zakończenie|posłowie|" +
  "заключение|послесловие|эпилог|епілог|примечания|后记|後記|おわりに|후기";
const LONGEST = 20;
const FRONT = new RegExp(`^(?:${BEFORE_CHAPTERS})\\.?$`, "iu");
const BACK = new RegExp(`^(?:${AFTER_CHAPTERS})\\.?$`, "iu");

export const isFrontOrBackMatter = (title: string): boolean => FRONT.test(title) || BACK.test(title);

/** Adds what has no number and stands before the first chapter, or behind the beginning of the last one. */
export function withFrontMatter(
  chapters: readonly TocEntry[],
  { lines, inTocBlock }: LineIndex,
  level: number,
): TocEntry[] {
  if (chapters.length < FEWEST_CHAPTERS) return [...chapters];
  const [first = 0, last = 0] = [chapters[0]?.charOffset, chapters.at(-1)?.charOffset];
  const found = (from: number, to: number, title: RegExp) =>
    lines.flatMap((line, at) => {
      const { text, charOffset } = line;
      if (charOffset <= from || charOffset >= to || text.length > LONGEST || !title.test(text)) return [];
      // "Conclusion" may be the title of the last chapter.
      const isTitle = standsAlone(lines, at) && lines[nextText(lines, at, -1)]?.charOffset !== from;
      return isTitle && !inTocBlock(line) ? { title: text, level, charOffset } : [];
    });
  return [...found(-1, first, FRONT), ...chapters, ...found(last, Number.POSITIVE_INFINITY, BACK)];
}

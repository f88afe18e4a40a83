import { isNumberAlone } from "./detectNumberedHeadings.ts";
import { type Line, type LineIndex, nextText, titleWords, withoutNumber } from "./lineIndex.ts";

const TITLE_MAX_CHARS = 120;
/** At least so many of the listed titles stand above text; some are worded otherwise there. */
const LEAST_FOUND_SHARE = 0.5;

/** The titles in the printed table of contents, where they stand in the text, with the numbers above them. */
export function detectListedTitles({ lines, inTocBlock, headings }: LineIndex): Line[] {
  const listed = lines.filter(inTocBlock).flatMap((line) => titleOf(line) || []);
  const places = Array.from(
    Map.groupBy(listed, (title) => title),
    ([title, { length }]) =>
      (headings.get(title) ?? []).filter((at) => !inTocBlock(lines[at] as Line)).slice(0, length),
  );
  const found = places.flat().sort((a, b) => a - b);
  if (found.length < listed.length * LEAST_FOUND_SHARE) return [];
  return found.map((at) => {
    const [line, above] = [lines[at] as Line, lines[nextText(lines, at, -1)]];
    return above && isNumberAlone(above.text) ? { ...above, text: `${above.text} ${line.text}` } : line;
  });
}

/** The words of a title without its number; empty for what is no title. */
function titleOf({ text }: Line): string {
  const words = text.length > TITLE_MAX_CHARS ? [] : withoutNumber(titleWords(text));
  return words.some((word) => /\p{L}{2}/u.test(word)) ? words.join(" ") : "";
}

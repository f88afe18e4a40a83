import { isNumberAlone } from "./detectNumberedHeadings.ts";
import { type Line, type LineIndex, nextText, titleWords, withoutNumber } from "./lineIndex.ts";

const TITLE_MAX_CHARS = 120;
/** At least so many of the listed titles stand above text; some are worded otherwise there. */
const LEAST_FOUND_SHARE = 0.5;

/** The titles in the printed table of contents, where they stand in the text, with the numbers above them. */
export function detectListedTitles({ lines, inTocBlock }: LineIndex): Line[] {
  const waiting = new Map<string, number>();
  for (const line of lines.filter(inTocBlock)) {
    const title = titleOf(line);
    if (title !== "") waiting.set(title, (waiting.get(title) ?? 0) + 1);
  }
  if (waiting.size === 0) return [];
  const listed = [...waiting.values()].reduce((sum, count) => sum + count, 0);
  const found = lines.flatMap((line, at) => {
    if (lines[at - 1]?.text || inTocBlock(line)) return [];
    const title = titleOf(line);
    const count = waiting.get(title) ?? 0;
    if (count === 0) return [];
    waiting.set(title, count - 1);
    const above = lines[nextText(lines, at, -1)];
    return above && isNumberAlone(above.text) ? [{ ...above, text: `${above.text} ${line.text}` }] : [line];
  });
  return found.length >= listed * LEAST_FOUND_SHARE ? found : [];
}

/** The words of a title without its number; empty for what is no title. */
function titleOf({ text }: Line): string {
  const words = text.length > TITLE_MAX_CHARS ? [] : withoutNumber(titleWords(text));
  return words.some((word) => /\p{L}{2}/u.test(word)) ? words.join(" ") : "";
}

import { toLowerCaseInPlace } from "#core/base/language/words.ts";
import type { PosCategory } from "#core/data/vocabulary/partsOfSpeech.ts";
import { wordKey } from "#core/data/vocabulary/wordForms.ts";
import { subTextSpan } from "#core/text/pages/pageGeometry.ts";
import type { ClassifiedParagraph, PosHighlight } from "#core/text/paragraphs/classifiedParagraphs.ts";

/** The offsets are those of the page's display text. */
export interface ColouredWord {
  start: number;
  end: number;
  category: PosCategory;
}

/**
 * Where the words that a model has named stand in the paragraph. Some it writes otherwise, divides or forgets: these are
 * left out, and the text of the page stays as it is.
 */
export function colouredWords(
  { display, pageDisplayStart }: Pick<ClassifiedParagraph, "display" | "pageDisplayStart">,
  { text, tokens }: PosHighlight,
): ColouredWord[] {
  const span = subTextSpan(display, text, tokens);
  const shown = toLowerCaseInPlace(wordKey(display).slice(0, span.end));
  const words: ColouredWord[] = [];
  let cursor = span.start;
  /** Where the newest word began. */
  let begun = 0;
  for (const { word, posCategory } of tokens) {
    const wanted = toLowerCaseInPlace(wordKey(word.trim()));
    const start = wanted ? wordStart(shown, wanted, cursor) : -1;
    if (start < 0) continue;
    // "l’" and "heure" are one word of the page, which has the colour of the second.
    const isJoined = words.length > 0 && start === cursor && /’$/.test(shown.slice(0, start));
    if (isJoined) words.pop();
    begun = isJoined ? begun : start;
    cursor = start + wanted.length;
    words.push({ start: pageDisplayStart + begun, end: pageDisplayStart + cursor, category: posCategory });
  }
  return words;
}

/**
 * Where a word of the model begins in the text. Never inside another word, or one that was forgotten would take the
 * rest of the sentence with it. It may be the beginning of the very next word only, as "zu" and "m" are of "zum".
 */
function wordStart(text: string, word: string, from: number): number {
  const isInside = (at: number) => /^\p{L}{2}/u.test(text.slice(at - 1, at + 1));
  let start = text.indexOf(word, from);
  while (start > from) {
    const isNext = !/\p{L}/u.test(text.slice(from, start));
    if (!isInside(start) && (isNext || !isInside(start + word.length))) break;
    start = text.indexOf(word, start + 1);
  }
  return start;
}

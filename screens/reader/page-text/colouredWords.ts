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
  const shown = wordKey(display).slice(0, span.end);
  const words: ColouredWord[] = [];
  let cursor = span.start;
  for (const { word, posCategory } of tokens) {
    const wanted = wordKey(word.trim());
    const start = wanted ? wordStart(shown, wanted, cursor) : -1;
    if (start < 0) continue;
    cursor = start + wanted.length;
    words.push({ start: pageDisplayStart + start, end: pageDisplayStart + cursor, category: posCategory });
  }
  return words;
}

/** Never inside another word, or one that was forgotten would take the rest of the sentence with it. */
function wordStart(text: string, word: string, from: number): number {
  let start = text.indexOf(word, from);
  while (start > from && /\p{L}/u.test(text.charAt(start - 1))) start = text.indexOf(word, start + 1);
  return start;
}

import { decodeHTML } from "entities";
import { withoutMistakes } from "./mistakenMarks.ts";
import { foldCharacters } from "./sanitizeSentence.ts";
import type { EnrichedSentence } from "./sentences.ts";

/**
 * Signs and blanks that a printer has and a keyboard hasn't, or the name of one: "&mdash;". Between words, a blank that ends
 * no line is an accident.
 */
const MARK = /[^\p{L}\p{M}\0-\x7F](?<!\p{L}[\u00A0\u202F](?=\p{L}))|&(?!nbsp;)#?\w+;/gu;
/** A character that takes no room and ends no line. */
export const FILLER = "\u200C";

export type MarkedSentence = Pick<EnrichedSentence, "rawText" | "displayText" | "displayToRaw">;

/**
 * A sentence with the author's own dashes, quotation marks, ellipses and fractions, unit for unit as long as its
 * `displayText`. `text` is that text, or what the caller has made of it without changing its length.
 */
export function withAuthorsMarks(sentence: MarkedSentence, text = sentence.displayText): string {
  const { rawText, displayText, displayToRaw } = sentence;
  if (rawText.startsWith(displayText)) return text;
  let marked = "";
  let end = 0;
  let next = 0;
  for (const { 0: found, index } of rawText.matchAll(MARK)) {
    const { mark, plain } = readMark(found);
    // "𝟏" takes two units, and the "1" that is shown for it only one.
    if (plain === mark || plain.length < mark.length) continue;
    while ((displayToRaw[next] as number) <= index) next += 1;
    // A reader who has corrected the text may have put another sign in its place, or something before it.
    const start = next - plain.length;
    if (displayToRaw[start] !== index || !displayText.startsWith(plain, start)) continue;
    marked += text.slice(end, start) + mark + FILLER.repeat(plain.length - mark.length);
    end = next;
  }
  return marked + text.slice(end);
}

/** The marks that were read before: a book has few different ones, and thousands of each. */
const knownMarks = new Map<string, { mark: string; plain: string }>();

function readMark(found: string): { mark: string; plain: string } {
  let known = knownMarks.get(found);
  if (!known) {
    const mark = withoutMistakes(found.length > 1 ? decodeHTML(found) : found);
    known = { mark, plain: foldCharacters(mark) };
    knownMarks.set(found, known);
  }
  return known;
}

export function withoutFillers(marked: string): string {
  return marked.replaceAll(FILLER, "");
}

/** A sentence as its reader knows it from the page. What is compared, or counted in, is `displayText`. */
export function authorsText(sentence: MarkedSentence): string {
  return withoutFillers(withAuthorsMarks(sentence));
}

import { type EnrichedSentence, firstIndexWhere } from "../sentences/sentences.ts";

/** Signs and blanks that a printer has and a keyboard hasn't. Between words, a blank that ends no line is an accident. */
const MARK = /[^\p{L}\p{M}\0-\x7F](?<!\p{L}[\u00A0\u202F](?=\p{L}))/gu;
/** Many texts have plain blanks beside the marks in « Oui ! », or in an ellipsis, where no line may end. */
const BLANK_BESIDE_MARK = /(?<=(?:^|\s)«) | (?=[!?:;]|\.(?!\p{N})|»(?:[\s\p{P}]|$))/gu;
/** Tells quickly that there are none. */
const MAY_HAVE_BLANK_BESIDE_MARK = /« | [!?:;.»]/;
/** Takes no room and ends no line. */
const FILLER = "\u200C";

export type DrawnSentence = Pick<EnrichedSentence, "rawText" | "displayText" | "displayToRaw">;

/** The sentences of a paragraph as the page draws them, which indents it itself. */
export function drawnTexts(paragraph: readonly DrawnSentence[]): string[] {
  return paragraph.map((sentence, at) => {
    const drawn = drawnText(sentence);
    return at === 0 ? drawn.replace(/^\u3000+/, ({ length }) => FILLER.repeat(length)) : drawn;
  });
}

/**
 * A sentence as the page draws it: its `displayText`, unit for unit, but with the author's own dashes, quotation marks,
 * ellipses and fractions. To be looked at only; whatever is compared or stored is `displayText`.
 */
export function drawnText({ rawText, displayText, displayToRaw }: DrawnSentence): string {
  // Inside a sentence a line feed is left only where a hyphen stood at the end of a screen's line.
  const bound = MAY_HAVE_BLANK_BESIDE_MARK.test(displayText)
    ? displayText.replace(BLANK_BESIDE_MARK, "\u00A0")
    : displayText;
  const text = bound.includes("-\n") ? bound.replace(/\n(?!$)/g, FILLER) : bound;
  if (rawText.startsWith(displayText)) return text;
  let drawn = "";
  let end = 0;
  for (const { 0: mark, index } of rawText.matchAll(MARK)) {
    const start = firstIndexWhere(displayText.length, (at) => (displayToRaw[at] as number) >= index);
    let next = start;
    while (displayToRaw[next] === index) next += 1;
    const room = next - start - mark.length;
    if (room < 0 || displayText.startsWith(mark, start)) continue;
    drawn += text.slice(end, start) + mark + FILLER.repeat(room);
    end = next;
  }
  return drawn + text.slice(end);
}

/** For text that leaves the page, on the clipboard. */
export function withoutFillers(drawn: string): string {
  return drawn.replaceAll(FILLER, "");
}

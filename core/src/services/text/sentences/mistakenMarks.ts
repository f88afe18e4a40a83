/** What windows-1252 has where Latin-1 has controls: quotation marks, dashes, "œ", "…". */
const MARKS = new TextDecoder("windows-1252").decode(Uint8Array.from({ length: 32 }, (_, at) => 0x80 + at));
/** Controls that stand for marks, but for the lone accents, which PDFs have for the dots of their lists. */
const MISTAKEN_MARK = /[\u0080-\u0087\u0089-\u0097\u0099-\u009F]/g;

/** Marks that were taken for controls when their text was saved in another encoding, as its author wrote them. */
export function withoutMistakes(text: string): string {
  return text.replace(MISTAKEN_MARK, (mark) => MARKS.charAt(mark.charCodeAt(0) - 0x80));
}

/** The letters that KOI8-U has where KOI8-R has lines of tables, as old Russian texts show: "лѣтн╕й". */
const LETTERS: Record<string, string> = { "╓": "є", "╕": "і", "╖": "ї", "╢": "Є", "╤": "І", "╥": "Ї" };
export const MISTAKEN_LETTERS = Object.keys(LETTERS).join("");
const MISTAKEN_LETTER = new RegExp(
  `(?<=\\p{Script=Cyrillic})[${MISTAKEN_LETTERS}]|[${MISTAKEN_LETTERS}](?=\\p{Script=Cyrillic})`,
  "gu",
);

/** The text, as long as it was, with letters that were taken for the lines of tables. */
export function withoutMistakenLetters(text: string): string {
  return text.replace(MISTAKEN_LETTER, (line) => LETTERS[line] ?? line);
}

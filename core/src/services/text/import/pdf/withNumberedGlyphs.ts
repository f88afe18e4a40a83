import type { TextItem } from "pdfjs-dist/types/src/display/api";

/** Most fonts begin with the same glyphs: three without a picture, the blank, and all that a typewriter has. */
const BLANK = "\u0003";
const TYPED = 29;
/** Its number is that of a line feed, of which the PDF reader makes a blank. */
const APOSTROPHE = "\n";
const LOST_APOSTROPHE = /(?<=[$-\uffff]) (?=[$-\uffff])/g;
/** Accented letters and marks follow: in the fonts of Windows as old Macintoshes had them, in free ones as Unicode has. */
const FIRST_MARK = 98;
const MARKS = [
  new TextDecoder("macintosh").decode(Uint8Array.from({ length: 128 }, (_, at) => 0x80 + at)),
  ...[0xa2, 0xa0].map((first) => String.fromCharCode(...Array.from({ length: 0x100 - first }, (_, at) => first + at))),
];
/** The Russian letters are the next ones that a Russian text uses, in their order, but at another place in each font. */
const FIRST_OTHER = 260;
const CAPITALS = 32;
/** The Russian letters, from the most frequent one on. */
const RUSSIAN_LETTERS = "оеаинтсрвлкмдпуяыьгзбчйхжшюцщэфъ";
const LETTER = /[\p{L}\s]/gu;
/** What no text has, but one that was read with the marks of another font: "H¬usern", "ôHello". */
const ODD = /\p{L}[^\p{L}\s'’.,:;-]\p{L}|\p{Ll}\p{Lu}/gu;
/** So many characters of a text are blanks at least. */
const LEAST_BLANKS = 0.05;

/**
 * Some programs write no letters but the numbers of their glyphs, and the PDF reader takes those for letters: "The sea" is
 * "7KH\u0003VHD".
 */
export function withNumberedGlyphs(items: readonly TextItem[]): readonly TextItem[] {
  const text = items.map(({ str }) => str).join("");
  if (text.split(BLANK).length - 1 <= text.length * LEAST_BLANKS) return items;
  const fonts = new Map<string, (text: string) => string>();
  for (const [font, own] of Map.groupBy(items, ({ fontName }) => fontName)) {
    const written = own.map(({ str }) => str).join("");
    const russian = firstRussian(written);
    const readings = MARKS.map((marks) => (numbers: string) => {
      return [...numbers.replace(LOST_APOSTROPHE, APOSTROPHE)]
        .map((number) => letterOf(number, marks, russian))
        .join("");
    });
    const best = readings.reduce((one, other) =>
      countOf(ODD, other(written)) < countOf(ODD, one(written)) ? other : one,
    );
    // The page may have other fonts as well.
    const letters = countOf(LETTER, best(written));
    if (letters > countOf(LETTER, written) && letters > written.length / 2) fonts.set(font, best);
  }
  return items.map((item) => ({ ...item, str: fonts.get(item.fontName)?.(item.str) ?? item.str }));
}

const countOf = (pattern: RegExp, text: string): number => text.match(pattern)?.length ?? 0;

function letterOf(glyph: string, marks: string, russian: number): string {
  const number = glyph.charCodeAt(0);
  if (glyph === " " || glyph === BLANK) return " ";
  if (number < FIRST_MARK) return String.fromCharCode(number + TYPED);
  if (number < FIRST_OTHER) return marks.charAt(number - FIRST_MARK) || glyph;
  const at = number - russian;
  return at === 65 ? "ё" : at >= 0 && at < 64 ? String.fromCharCode(0x410 + at) : glyph;
}

/** The number of "А", of which the most frequent letters tell. */
function firstRussian(text: string): number {
  const numbers = [...text].map((glyph) => glyph.charCodeAt(0)).filter((number) => number >= FIRST_OTHER);
  const least = numbers.reduce((one, other) => Math.min(one, other), Number.POSITIVE_INFINITY);
  const fitOf = (first: number) =>
    numbers.reduce((sum, number) => {
      const rank = RUSSIAN_LETTERS.indexOf(String.fromCharCode(0x430 + number - first - CAPITALS));
      return sum + (rank < 0 ? 0 : RUSSIAN_LETTERS.length - rank);
    }, 0);
  const firsts = Array.from({ length: 2 * CAPITALS }, (_, at) => least - at);
  return firsts.reduce((best, first) => (fitOf(first) > fitOf(best) ? first : best));
}

/**
 * Most characters of a Chinese or Japanese text stand in equal squares, and a line may end after any of them. Between them
 * are insets: marks, digits, foreign words. What a browser does there (some marks begin no line, others end none, brackets
 * give up half their room beside others or at a line's end) is learned from it, by drawing each inset once. An inset is
 * taken with the squares beside it, whichever they are, and with stand-ins for its Latin words, which are measured by
 * themselves: a book has many times more insets than words, and more words than ways to put marks around them.
 */
export interface Inset {
  width: number;
  breaks: readonly InsetBreak[];
  /** How far it may be wider or narrower on other lines. */
  blur: number;
}

/** A place where a line may end. */
export interface InsetBreak {
  /** How many characters stand before it. */
  at: number;
  /** How far a line reaches that ends here. */
  lineEnd: number;
  /** The place from which a line has to be measured that begins here. */
  lineStart: number;
}

export type LearnedInset = readonly [inset: string, Inset];

/** How far a width that was read from the screen may be off. */
export const ROUNDING_PX = 1 / 32;

/** Any ideograph in a text that went through `measuredText`, and any square beside an inset. */
export const SQUARE = "一";
const BETWEEN_SQUARES = /[^一ぁ-ゔァ-ヶー\n]+/g;

const LETTER = "A-Za-zÀ-ɏ";
/** Marks and numbers are drawn with the letters before them; marks in front of all letters, with those after them. */
const WORD_START = `^["']*[${LETTER}]|(?<=[^!-⁞]|[^ -⁞] ?["']+)[${LETTER}]|(?<=[${LETTER}][ -~À-ɏ]* )["']*[${LETTER}\\d]`;
/** A word with the marks after it. Beside others, such as “”, it is no word by itself. */
const WORD = new RegExp(`(?:${WORD_START})[!-~À-ɏ]*(?![!-⁞])`, "g");
/** Two characters of a word between which a line may end. */
const BREAK_WITHIN = new RegExp(`[-?|].|[^${LETTER}\\d([{<][([{<]`);
/** Such a pair is drawn with what stands before it, wherever it ends, so nothing near it can be taken by itself. */
const PAIR_START = /(?<![!-~À-ɏ])[([{<]/;
const LETTERS_AND_DIGITS = new RegExp(`[${LETTER}\\d](?:.*[${LETTER}\\d])?`);
const WORD_END = `(?<=[${LETTER}\\d][.,;:!?)]*)`;
/** Longer ones, such as tables of numbers, are drawn whole: to find their words takes the square of their length. */
const LONGEST_PART = 1000;
/** A place beside a word where a line may end, whatever its neighbour: the blank between them, or the border to a square. */
const BORDER = new RegExp(`(?:${WORD_END}|(?<=^一)) (?=[${LETTER}])|${WORD_END} ?(?=一$)|(?<=^一)(?=[${LETTER}])`, "g");

export interface FoundInset {
  start: number;
  end: number;
  inset: string;
  words: readonly FoundWord[];
}

export interface FoundWord {
  word: string;
  standIn: string;
  /** The end of the stand-in in the inset. */
  end: number;
}

export function* findInsets(text: string): Generator<FoundInset> {
  const isBeside = (at: number) => (text[at] ?? "\n") !== "\n";
  for (const { 0: marks, index } of text.matchAll(BETWEEN_SQUARES)) {
    const start = isBeside(index - 1) ? index - 1 : index;
    const marksEnd = index + marks.length;
    const end = isBeside(marksEnd) ? marksEnd + 1 : marksEnd;
    const whole = SQUARE.repeat(index - start) + marks + SQUARE.repeat(end - marksEnd);
    if (PAIR_START.test(marks)) {
      yield { start, end, inset: whole, words: [] };
      continue;
    }
    let at = 0;
    for (const { index: border, 0: blank } of [...whole.matchAll(BORDER), { index: whole.length, 0: "" }]) {
      const part = whole.slice(at, border);
      if (part !== SQUARE) yield { start: start + at, end: start + border, ...withStandIns(part) };
      at = border + blank.length;
    }
  }
}

function withStandIns(part: string): Pick<FoundInset, "inset" | "words"> {
  if (part.length > LONGEST_PART) return { inset: part, words: [] };
  const words: FoundWord[] = [];
  let shortened = 0;
  const inset = part.replace(WORD, (word, index: number) => {
    if (BREAK_WITHIN.test(word)) return word;
    const standIn = word.replace(LETTERS_AND_DIGITS, standInOf);
    shortened += word.length - standIn.length;
    words.push({ word, standIn, end: index + word.length - shortened });
    return standIn;
  });
  return { inset, words };
}

/** What begins or ends with a digit may have other places where a line ends beside it. */
function standInOf(letters: string): string {
  return letters.replace(/^\D.*?(?=\d*$)/, "x").replace(/\d.*$/, "0");
}

/** Alone between blanks and squares, a word has nothing to be learned. */
export function isWord(inset: string, words: readonly FoundWord[]): boolean {
  return words[0]?.standIn === inset;
}

/** What is measured of a text in place of being learned: its Latin words, and what may stand for them. */
export function withoutSquares(text: string): string {
  return `x0 ${text.replace(/[^!-~À-ɏ]+/g, "")}`;
}

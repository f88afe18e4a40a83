/**
 * Most characters of a Chinese or Japanese text stand in equal squares, and a line may end after any of them. Between them
 * are insets: marks, digits, foreign words. What a browser does there (some marks begin no line, others end none, brackets
 * give up half their room beside others or at a line's end) is learned from it, by drawing each inset once. An inset is
 * taken with the squares beside it, whichever they are.
 */
export interface Inset {
  width: number;
  breaks: readonly InsetBreak[];
  /** How far it may be wider or narrower on other lines. */
  blur: number;
}

/** Where a line may end. */
export interface InsetBreak {
  /** After so many characters. */
  at: number;
  /** How far a line reaches that ends here. */
  lineEnd: number;
  /** From where a line has to be measured that begins here. */
  lineStart: number;
}

export type LearnedInset = readonly [inset: string, Inset];

/** How far a width that was read from the screen may be off. */
export const ROUNDING_PX = 1 / 32;

/** Any ideograph in a text that went through `measuredText`, and any square beside an inset. */
export const SQUARE = "一";
const BETWEEN_SQUARES = /[^一ぁ-ゔァ-ヶー\n]+/g;

export interface FoundInset {
  start: number;
  end: number;
  inset: string;
}

export function* findInsets(text: string): Generator<FoundInset> {
  const isBeside = (at: number) => (text[at] ?? "\n") !== "\n";
  for (const { 0: marks, index } of text.matchAll(BETWEEN_SQUARES)) {
    const start = isBeside(index - 1) ? index - 1 : index;
    const marksEnd = index + marks.length;
    const end = isBeside(marksEnd) ? marksEnd + 1 : marksEnd;
    yield { start, end, inset: SQUARE.repeat(index - start) + marks + SQUARE.repeat(end - marksEnd) };
  }
}

import type { BreakLines } from "./layOutParagraph.ts";

export interface WordMeasures {
  widthOf(text: string): number;
  /** Cuts a word where a line may end within it, as after a hyphen. */
  cut(word: string): readonly string[];
}

interface Word {
  width: number;
  /** The places within the word at which a line may end, and the width up to each. */
  breaks: readonly { length: number; width: number }[];
}

/** The scripts that part words by blanks, with their marks. */
const HAS_WORDS = /^[\n -~\u00A0-\u0DFF\u10A0-\u10FF\u1E00-\u1FFF\u200C\u2010-\u2027\u202F-\u205E\u20A0-\u22FF]*$/;
/** No line ends between letters, nor between them and these marks around them. */
const WHOLE_WORD = /^["'“„«([]*[\p{L}\p{M}\p{N}'’\u200C]+["'”“»)\].,;:!?…।॥\u200C]*$/u;
/** So much of a word is wider than any line. To look at all of it again for each line would take the square of its length. */
const WIDER_THAN_A_LINE = 1000;
const BLANK = 32;
const LINE_FEED = 10;

/**
 * Breaks lines between words. Each different word is measured once, so that a long book costs little more than its
 * vocabulary. Texts of other scripts, and words wider than a line, are left to `breakOthers`.
 */
export function wordLines({ widthOf, cut }: WordMeasures, breakOthers: BreakLines): BreakLines {
  const blankWidth = widthOf(" ");
  const words = new Map<string, Word>();

  const measure = (text: string): Word => {
    const pieces = WHOLE_WORD.test(text) ? [text] : cut(text);
    let length = 0;
    const breaks = pieces.slice(0, -1).map((piece) => {
      length += piece.length;
      return { length, width: widthOf(text.slice(0, length)) };
    });
    return { width: widthOf(text), breaks };
  };

  return (text) => {
    if (!HAS_WORDS.test(text)) return breakOthers(text);
    let nextOther: ReturnType<BreakLines> | undefined;
    return (start, lineWidth) => {
      let width = 0;
      let wordStart = start;
      while (wordStart < text.length) {
        let wordEnd = wordStart;
        const end = Math.min(text.length, wordStart + WIDER_THAN_A_LINE);
        while (wordEnd < end && text.charCodeAt(wordEnd) !== BLANK && text.charCodeAt(wordEnd) !== LINE_FEED) {
          wordEnd += 1;
        }
        const key = text.slice(wordStart, wordEnd);
        let word = words.get(key);
        if (!word) {
          word = measure(key);
          words.set(key, word);
        }
        const room = lineWidth - width;
        if (word.width > room) {
          const lastBreak = word.breaks.findLast((at) => at.width <= room);
          if (lastBreak) return wordStart + lastBreak.length;
          if (wordStart > start) return wordStart;
          nextOther ??= breakOthers(text);
          return nextOther(start, lineWidth);
        }
        if (text.charCodeAt(wordEnd) === LINE_FEED) return wordEnd + 1;
        width += word.width + blankWidth;
        wordStart = wordEnd + 1;
      }
      return text.length;
    };
  };
}

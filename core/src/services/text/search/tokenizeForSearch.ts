/**
 * To be raised with every change of what this file makes of a text, or of how `indexParts.ts` writes it down: stored indexes
 * would go on with the old words, and searches find none of them.
 */
export const INDEXING_VERSION = 2;

const COMBINING_MARKS = /[\u0300-\u036F]/g;
/** Never part of a word. */
const LINE_END = "\n";
/** An index has each beginning of a word. What is longer than this, such as a picture saved as text, isn't one. */
const LONGEST_TERM = 64;

/** In English without these, the words are plain to see. */
const SURPRISES = /[^A-Za-z \n.,;!?()"'-]|\.[A-Za-z]|[A-Za-z]{65}/;
const PLAIN_WORDS = /[a-z]+(?:'[a-z]+)*/g;

/** Finds the words of each text as they are compared: without case and accents. For indexed texts and queries alike. */
export function searchTokenizer(language: string): (texts: readonly string[]) => string[][] {
  const segment = segmentingTokenizer(language);
  return (texts) => {
    const others: number[] = [];
    const tokens = texts.map((text, at): string[] => {
      if (!SURPRISES.test(text)) return text.toLowerCase().match(PLAIN_WORDS) ?? [];
      others.push(at);
      return [];
    });
    for (const [place, found] of segment(others.map((at) => texts[at] as string)).entries()) {
      tokens[others[place] as number] = found;
    }
    return tokens;
  };
}

function segmentingTokenizer(language: string): (texts: readonly string[]) => string[][] {
  const segmenter = new Intl.Segmenter(language, { granularity: "word" });
  /** By the words as they are written. Each is held once, however often it occurs. */
  const terms = new Map<string, string>();
  return (texts) => {
    const tokens = texts.map((): string[] => []);
    let at = 0;
    let end = texts[0]?.length ?? 0;
    // In one go: each text that is segmented takes some kilobytes until garbage is collected.
    for (const { segment, index, isWordLike } of segmenter.segment(texts.join(LINE_END))) {
      while (index > end) {
        at += 1;
        end += LINE_END.length + (texts[at] as string).length;
      }
      if (!isWordLike && !/[\p{L}\p{N}]/u.test(segment)) continue;
      const term = terms.get(segment) ?? foldText(segment).slice(0, LONGEST_TERM);
      terms.set(segment, term);
      if (term) tokens[at]?.push(term);
    }
    return tokens;
  };
}

export function foldText(text: string): string {
  return text.normalize("NFKC").toLowerCase().normalize("NFD").replace(COMBINING_MARKS, "");
}

const COMBINING_MARKS = /[\u0300-\u036F]/g;

/** The words of a text as they are compared: without case and accents. For indexed texts and queries alike. */
export function searchTokenizer(language: string): (text: string) => string[] {
  const words = new Intl.Segmenter(language, { granularity: "word" });
  return (text) => {
    const tokens: string[] = [];
    for (const { segment, isWordLike } of words.segment(text)) {
      const token = isWordLike || /[\p{L}\p{N}]/u.test(segment) ? normalizeTerm(segment) : "";
      if (token) tokens.push(token);
    }
    return tokens;
  };
}

function normalizeTerm(term: string): string {
  return term.normalize("NFKC").toLowerCase().normalize("NFD").replace(COMBINING_MARKS, "");
}

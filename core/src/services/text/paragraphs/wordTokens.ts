const LATIN = "a-zA-Z\\u00C0-\\u024F";
const IDEOGRAPH = "[\\u4E00-\\u9FFF]";
const HIRAGANA = "[\\u3040-\\u309F]+";
const KATAKANA = "[\\u30A0-\\u30FF\\u31F0-\\u31FF]+";
const HANGUL = "[\\uAC00-\\uD7AF]+";

/** An apostrophe belongs to the word only between two letters. */
const LONE_APOSTROPHE = `['’](?![${LATIN}])|(?<![${LATIN}])['’]`;
const SEPARATORS = `(?:[\\s.,;:!?"()[\\]{}—–-]|${LONE_APOSTROPHE})+`;
const CJK_PUNCTUATION = "[\\u3000-\\u303F\\uFF00-\\uFFEF]";

const TOKEN_EDGES = new RegExp(`(${[SEPARATORS, CJK_PUNCTUATION, IDEOGRAPH, HIRAGANA, KATAKANA, HANGUL].join("|")})`);
const WORD = new RegExp(
  `^(?:${[`[${LATIN}]+(?:['’][${LATIN}]+)*`, IDEOGRAPH, HIRAGANA, KATAKANA, HANGUL].join("|")})$`,
);

/** These are written without blanks between words: their text is shown as it is. */
export function isCjkLanguage(language: string | null | undefined): boolean {
  return language === "ja" || language === "zh" || language === "ko";
}

/** Words and what lies between them, in order; joined they give the text back. */
export function splitWordTokens(text: string): string[] {
  return text.split(TOKEN_EDGES).filter((token) => token !== "");
}

export function isWordToken(token: string): boolean {
  return WORD.test(token);
}

const IDEOGRAPH = "[\\u4E00-\\u9FFF]";
const HIRAGANA = "[\\u3040-\\u309F]+";
const KATAKANA = "[\\u30A0-\\u30FF\\u31F0-\\u31FF]+";
const HANGUL = "[\\uAC00-\\uD7AF]+";
/** A letter of any script that isn't named above; those make words of their own. */
const LETTER = "[[\\p{L}\\p{M}]--[\\u3000-\\u9FFF\\uAC00-\\uD7AF\\uFF00-\\uFFEF]]";

/** A word of letters. An apostrophe belongs to it only between two of them. */
const LETTERS = `${LETTER}+(?:['’]${LETTER}+)*`;
/** Something like "A4", which is kept together and is no word. */
const WITH_DIGITS = `(?:${LETTER}|\\p{N}|(?<=${LETTER})['’](?=${LETTER}))+`;

const TOKEN = new RegExp(`(${[IDEOGRAPH, HIRAGANA, KATAKANA, HANGUL, WITH_DIGITS].join("|")})`, "v");
const WORD = new RegExp(`^(?:${[IDEOGRAPH, HIRAGANA, KATAKANA, HANGUL, LETTERS].join("|")})$`, "v");

/** Languages written without blanks between words: their text is shown as it is. */
export function isCjkLanguage(language: string | null | undefined): boolean {
  return language === "ja" || language === "zh" || language === "ko";
}

/** Words and what lies between them, in order; joined they give the text back. */
export function splitWordTokens(text: string): string[] {
  return text.split(TOKEN).filter((token) => token !== "");
}

export function isWordToken(token: string): boolean {
  return WORD.test(token);
}

/** Chinese and Japanese characters and their punctuation, which are written without blanks; for character classes. */
export const CJK = "\\u2e80-\\u30ff\\u3400-\\u9fff\\uf900-\\ufaff\\uff00-\\uffef";
/** What is written close to them as well, and in other languages, too. */
export const CJK_MARKS = "“”‘’…―—";

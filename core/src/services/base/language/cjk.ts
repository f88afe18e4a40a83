/** Chinese and Japanese characters and their punctuation, which are written without blanks; for character classes. */
export const CJK = "\\u2e80-\\u30ff\\u3400-\\u9fff\\uf900-\\ufaff\\uff00-\\uffef";
/** Punctuation that Chinese and Japanese also write without blanks, but share with other languages. */
export const CJK_MARKS = "“”‘’…―—";

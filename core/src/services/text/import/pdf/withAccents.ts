import type { TextItem } from "pdfjs-dist/types/src/display/api";

const ACCENTS = "`´ˆ˜¯˘˙¨˚˝ˇ¸˛";
const COMBINING = "\u0300\u0301\u0302\u0303\u0304\u0306\u0307\u0308\u030a\u030b\u030c\u0327\u0328";
const ACCENT_END = new RegExp(`[${ACCENTS}]$`);
const DOTLESS: Record<string, string> = { ı: "i", ȷ: "j" };
/** An accent reaches over its letter by at least so many heights of that. */
const LEAST_OVERLAP = 0.2;

/** Older fonts have no letters with accents: the accent is drawn alone, and the letter over it. */
export function withAccents(items: readonly TextItem[]): TextItem[] {
  const joined = [...items];
  for (const [at, next] of items.entries()) {
    const accented = joined[at - 1];
    if (!accented || !ACCENT_END.test(accented.str) || !/^\p{L}/u.test(next.str)) continue;
    const width = next.transform[4] - accented.transform[4];
    if (accented.width - width < LEAST_OVERLAP * next.height) continue;
    const letter = next.str.charAt(0);
    const accent = COMBINING.charAt(ACCENTS.indexOf(accented.str.slice(-1)));
    const whole = ((DOTLESS[letter] ?? letter) + accent).normalize("NFC");
    joined[at - 1] = { ...accented, width, str: accented.str.slice(0, -1) };
    joined[at] = { ...next, str: whole + next.str.slice(1) };
  }
  return joined;
}

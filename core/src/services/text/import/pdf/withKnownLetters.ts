import type { TextItem } from "pdfjs-dist/types/src/display/api";

/** No Western word has so many letters with accents in a row. */
const CYRILLIC_WORD = /[À-ÿ]{4}/;
const TEX = new Map([
  ...["“", "”", "„", "«", "»", "–", "—"].map((mark, at) => [String.fromCharCode(0x10 + at), mark] as const),
  ...["ff", "fi", "fl", "ffi", "ffl"].map((letters, at) => [String.fromCharCode(0x1b + at), letters] as const),
]);
const WESTERN = new Map([...TEX, ["ÿ", "ß"], ["÷", "œ"], ["×", "Œ"]]);
const RUSSIAN = new Map([
  ...TEX,
  ...Array.from({ length: 64 }, (_, at) => [String.fromCharCode(0xc0 + at), String.fromCharCode(0x410 + at)] as const),
  ...(["¨Ё", "¸ё", "¼ё", "¾«", "¿»"].map((pair) => [...pair]) as [string, string][]),
]);

/**
 * Some fonts only number their letters, and the PDF reader takes those for Latin ones with the same numbers. Two kinds are
 * frequent: Russian ones, and those of TeX that were drawn dot by dot.
 */
export function withKnownLetters(items: readonly TextItem[]): readonly TextItem[] {
  const text = items.map(({ str }) => str).join("");
  const isCyrillic = CYRILLIC_WORD.test(text) && countOf(text, /[À-ÿ]/g) > countOf(text, /[a-z]/gi);
  const controls = text.match(/\p{Cc}/gu) ?? [];
  const isTex = controls.length > 0 && controls.every((control) => TEX.has(control));
  if (!isCyrillic && !isTex) return items;
  const letters = isCyrillic ? RUSSIAN : WESTERN;
  return items.map((item) => ({ ...item, str: [...item.str].map((letter) => letters.get(letter) ?? letter).join("") }));
}

const countOf = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

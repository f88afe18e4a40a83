import type { LanguageCount } from "./records/books.ts";

/**
 * A text as searches compare it. "Fruhling" finds "Frühling", and "l'eau" finds "l’eau": not every keyboard has the
 * signs of the language its reader learns.
 */
export function fold(text: string): string {
  return text.normalize("NFKD").replace(/\p{M}/gu, "").replaceAll("’", "'").toLowerCase();
}

export function countLanguages(cards: readonly { language: string }[]): LanguageCount[] {
  return addLanguageCounts(cards.map(({ language }) => ({ language, count: 1 })));
}

/** Adds up the counts of each language, the most frequent one first. */
export function addLanguageCounts(counts: readonly LanguageCount[]): LanguageCount[] {
  const sums = new Map<string, number>();
  for (const { language, count } of counts) sums.set(language, (sums.get(language) ?? 0) + count);
  return [...sums].map(([language, count]) => ({ language, count })).sort((a, b) => b.count - a.count);
}

/*
 * Chooses the form of a word that goes with a count. `pluralForm` checks that a slot has as many
 * forms as its language has categories, asks `category` for the one that fits the count, and takes
 * the form at that category's place in `pluralCategories`. So the rules and the table have to
 * agree: a category that the table doesn't list for a locale would yield undefined.
 */
import type { UiLocale } from "./uiLocales.ts";

export type PluralCategory = "one" | "few" | "many" | "other";

const oneOther: readonly PluralCategory[] = ["one", "other"];
const invariable: readonly PluralCategory[] = ["other"];

/** The plural categories of each language, in the order of the forms in a plural slot. */
export const pluralCategories: Record<UiLocale, readonly PluralCategory[]> = {
  en: oneOther,
  zh: invariable,
  "zh-HK": invariable,
  ja: invariable,
  ko: invariable,
  de: oneOther,
  fr: oneOther,
  es: oneOther,
  pt: oneOther,
  nl: oneOther,
  it: oneOther,
  ru: ["one", "few", "many"],
};

export function category(locale: UiLocale, count: number): PluralCategory {
  switch (locale) {
    case "zh":
    case "zh-HK":
    case "ja":
    case "ko":
      return "other";
    case "fr":
    case "pt":
      // 0 and 1.5 count as "one" here, unlike in the default case, where only 1 does.
      return Math.abs(count) < 2 ? "one" : "other";
    case "ru":
      return russianCategory(count);
    default:
      return count === 1 ? "one" : "other";
  }
}

function russianCategory(count: number): PluralCategory {
  // Fractions need a category from the Russian list, which has no "other".
  if (!Number.isInteger(count)) return "few";
  const lastDigit = count % 10;
  const lastTwo = count % 100;
  // 21 and 101 are "one", but 11 and 111 fall through to "many".
  if (lastDigit === 1 && lastTwo !== 11) return "one";
  // 22 is "few"; 12 to 14 are "many", and so is 112, whose last two digits are 12.
  if (lastDigit >= 2 && lastDigit <= 4 && (lastTwo < 12 || lastTwo > 14)) return "few";
  return "many";
}

export function pluralForm(locale: UiLocale, count: number, forms: readonly string[]): string {
  const categories = pluralCategories[locale];
  if (forms.length !== categories.length) {
    const needed = `${categories.length} forms (${categories.join("/")})`;
    throw new Error(`plural slot for ${locale} needs ${needed}, got ${forms.length}`);
  }
  return forms[categories.indexOf(category(locale, count))]!;
}

import { pluralForm } from "./plurals.ts";
import type { UiLocale } from "./uiLocales.ts";

export type TranslationValues = Readonly<Record<string, string | number>>;

/** A place for a value: `{name}`, or the plural slot `{name|form|form}`. */
const PLACEHOLDER = /\{(\w+)((?:\|[^|}]*)*)\}/g;

/** A whole number as regional formats group it: 1,234 or 1.234 or 1 234 or 1’234. */
const GROUPED_INT = /^\d{1,3}(?:[,.\s'’]\d{3})*$/;

/** Fills a catalog text in one pass, so that braces in a value (a search query, a book title) stay what they are. */
export function formatTranslation(locale: UiLocale, template: string, values?: TranslationValues): string {
  if (!values) return template;
  return template.replace(PLACEHOLDER, (written: string, name: string, forms: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined;
    if (!forms) return value === undefined ? written : String(value);
    const count = slotNumber(value);
    return count === undefined ? written : pluralForm(locale, count, forms.slice(1).split("|"));
  });
}

export function slotNumber(value: unknown): number | undefined {
  if (typeof value === "number") return value;
  if (typeof value !== "string") return undefined;
  if (!/^\d+$/.test(value) && !GROUPED_INT.test(value)) return undefined;
  return Number(value.replace(/\D/g, ""));
}

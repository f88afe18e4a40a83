/** The languages of the UI, in the order of every language picker. */
export const UI_LOCALES = [
  { id: "en", label: "English", short: "EN" },
  { id: "zh", label: "简体中文", short: "简体" },
  { id: "zh-HK", label: "繁體中文", short: "繁體" },
  { id: "ja", label: "日本語", short: "JA" },
  { id: "ko", label: "한국어", short: "KO" },
  { id: "de", label: "Deutsch", short: "DE" },
  { id: "fr", label: "Français", short: "FR" },
  { id: "es", label: "Español", short: "ES" },
  { id: "pt", label: "Português", short: "PT" },
  { id: "nl", label: "Nederlands", short: "NL" },
  { id: "it", label: "Italiano", short: "IT" },
  { id: "ru", label: "Русский", short: "RU" },
] as const;

/**
 * Taken from the list itself, so a new entry widens the type, and a full `Record<UiLocale, …>`
 * such as `pluralCategories` no longer compiles until it has that language too.
 */
export type UiLocale = (typeof UI_LOCALES)[number]["id"];

export const UI_LOCALE_IDS: readonly UiLocale[] = UI_LOCALES.map(({ id }) => id);

/**
 * Takes unknown values, such as what the storage holds. Only an exact id passes: "de_DE" and null
 * don't.
 */
export function isUiLocale(value: unknown): value is UiLocale {
  return UI_LOCALES.some(({ id }) => id === value);
}

/**
 * An id that isn't in the list is returned as it is.
 */
export function localeLabel(id: string): string {
  return UI_LOCALES.find((locale) => locale.id === id)?.label ?? id;
}

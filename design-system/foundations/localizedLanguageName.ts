import { ALL_LANGS, languageDisplayName } from "#core/base/language/languages.ts";
import { isUiLocale } from "#core/base/locale/uiLocales.ts";

/** How many languages at the head of `ALL_LANGS` are languages of the UI. */
export const PINNED_COUNT = ALL_LANGS.filter(({ id }) => isUiLocale(id)).length;

const SCRIPT_TAGS: Record<string, string> = { zh: "zh-Hans", "zh-HK": "zh-Hant" };

/** The name of a language in the language of the UI. */
export function localizedLanguageName(uiLocale: string, id: string): string {
  try {
    const names = new Intl.DisplayNames([uiLocale], {
      type: "language",
      languageDisplay: "standard",
      fallback: "none",
    });
    return names.of(SCRIPT_TAGS[id] ?? id) ?? languageDisplayName(id);
  } catch {
    // The platform refuses ids that are no language tags.
    return languageDisplayName(id);
  }
}

import { languageDisplayName } from "#core/base/language/languages.ts";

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

import type { MainKey } from "#locales/catalogs.ts";
import type { Translate } from "../locale/translate.ts";
import { languageDisplayName } from "./languages.ts";

const LABELS: Record<string, MainKey> = {
  de: "home.langDe",
  en: "home.langEn",
  fr: "home.langFr",
  es: "home.langEs",
  it: "home.langIt",
  ja: "home.langJa",
  ko: "home.langKo",
  pt: "home.langPt",
  nl: "home.langNl",
  ru: "home.langRu",
  zh: "home.langZh",
};

/** What a book's language is called in the language of the UI, on every screen. */
export function bookLanguageLabel(language: string, t: Translate): string {
  const key = LABELS[language];
  return key ? t(key) : languageDisplayName(language);
}

/** Whether the shelf can be filtered by this language. */
export function hasBookLanguageLabel(language: string): boolean {
  return language in LABELS;
}

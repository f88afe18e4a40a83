/*
 * Turns a language id into the English name that prompts use.
 */
import { isUiLocale, type UiLocale } from "#core/base/locale/uiLocales.ts";

/** The languages' names for prompts, which are in English. */
const LANGUAGE_NAMES_EN: Readonly<Record<UiLocale, string>> = {
  en: "English",
  zh: "Chinese (Simplified)",
  "zh-HK": "Chinese (Traditional)",
  ja: "Japanese",
  ko: "Korean",
  de: "German",
  fr: "French",
  es: "Spanish",
  pt: "Portuguese",
  nl: "Dutch",
  it: "Italian",
  ru: "Russian",
};

/**
 * An id outside the interface languages is returned unchanged, so the prompt then holds the bare
 * id.
 */
export function promptLanguage(id: string): string {
  return isUiLocale(id) ? LANGUAGE_NAMES_EN[id] : id;
}

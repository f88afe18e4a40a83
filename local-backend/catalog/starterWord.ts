import type { UiLocale } from "#core/base/locale/uiLocales.ts";
import type { DictionaryEntry } from "#core/data/backend/records/vocabulary.ts";

/** The word that the guided tour looks up: the dictionary knows it before any reader's language model explained it. */
export const starterWord = {
  word: "Ungeziefer",
  language: "de",
  pos: "noun",
  posCategory: "noun",
  baseForm: "Ungeziefer",
  // As a collective noun, it has no plural.
  nounInfo: { gender: "das", plural: null },
  forms: ["Ungeziefers"],
} satisfies DictionaryEntry & { language: string };

/** The meanings of the word by the language they are given in. */
export const starterMeanings = {
  en: "vermin, pests",
  zh: "害虫",
  "zh-HK": "害蟲",
  ja: "害虫",
  ko: "해충",
  de: "lästige oder schädliche kleine Tiere",
  fr: "vermine",
  es: "bichos, alimañas",
  pt: "bichos nocivos, pragas",
  nl: "ongedierte",
  it: "insetti nocivi, parassiti",
  ru: "вредные насекомые, паразиты",
} satisfies Record<UiLocale, string>;

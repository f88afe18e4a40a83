/** The languages that there are recognizers for. Which of them can be read depends on the models of the build. */
export const OCR_LANGUAGES = [
  "en",
  "fr",
  "de",
  "es",
  "it",
  "pt",
  "nl",
  "ru",
  "zh-Hans",
  "zh-Hant",
  "ja",
  "ko",
] as const;

export type OcrLanguage = (typeof OCR_LANGUAGES)[number];

export function isOcrLanguage(code: string | undefined): code is OcrLanguage {
  return (OCR_LANGUAGES as readonly (string | undefined)[]).includes(code);
}

import { franc } from "franc-min";

/** ISO 639-3 code to the code of a language that books are read in. */
export const ISO3_TO_APP_LANGUAGE: Readonly<Record<string, string>> = {
  deu: "de",
  eng: "en",
  fra: "fr",
  spa: "es",
  ita: "it",
  por: "pt",
  nld: "nl",
  rus: "ru",
  jpn: "ja",
  kor: "ko",
  cmn: "zh",
  zho: "zh",
};

const SHORTEST_TEXT = 10;
const START_MARKER_LIMIT = 5000;
const PIECE_LENGTH = 2000;
const SECOND_PIECE_AT = 0.3;
const FEWEST_HAN = 50;
const CHINESE_BELOW_KANA = 0.01;
const JAPANESE_ABOVE_KANA = 0.05;
const RUSSIAN_TAKEN_FOR = ["bul", "srp", "bos", "ukr", "bel"];

/** The ISO 639-3 code of the text's language, or null when the text does not tell. */
export function detectIso3(text: string | null | undefined): string | null {
  if (!text || text.length < SHORTEST_TEXT) return null;
  const sample = detectionSample(detectionBody(text));
  const language = correctCyrillic(correctHanKana(franc(sample), sample), sample);
  return language === "und" ? null : language;
}

/** The reading language of a book; English when its text says nothing. */
export function detectBookLanguage(text: string): string {
  return bookLanguageOf(detectIso3(text));
}

export function bookLanguageOf(iso3: string | null): string {
  return ISO3_TO_APP_LANGUAGE[iso3 ?? ""] ?? "en";
}

/** A Project Gutenberg text without the English header and licence around the work. */
function detectionBody(text: string): string {
  const start = /\*{3}\s*START OF[^\n]*\n/i.exec(text);
  const body = start && start.index < START_MARKER_LIMIT ? text.slice(start.index + start[0].length) : text;
  const end = body.search(/\*{3}\s*END OF/i);
  return end < 0 ? body : body.slice(0, end);
}

/** The beginning may be a title page or a foreword, so a piece from further on is heard too. */
function detectionSample(body: string): string {
  const second = Math.floor(body.length * SECOND_PIECE_AT);
  return `${body.slice(0, PIECE_LENGTH)} ${body.slice(second, second + PIECE_LENGTH)}`;
}

/** The detector mixes up Japanese and Chinese; how much kana stands between the characters tells them apart. */
export function correctHanKana(language: string, sample: string): string {
  if (language !== "jpn" && language !== "cmn") return language;
  const han = sample.match(/[\u4e00-\u9fff]/g)?.length ?? 0;
  if (han < FEWEST_HAN) return language;
  const kanaPerHan = (sample.match(/[\u3040-\u30ff]/g)?.length ?? 0) / han;
  if (language === "jpn" && kanaPerHan < CHINESE_BELOW_KANA) return "cmn";
  if (language === "cmn" && kanaPerHan > JAPANESE_ABOVE_KANA) return "jpn";
  return language;
}

/**
 * The detector takes every second page of Russian for Bulgarian or Serbian. Those have no ы and no э, and Ukrainian and
 * Belarusian are never without an і.
 */
function correctCyrillic(language: string, sample: string): string {
  return RUSSIAN_TAKEN_FOR.includes(language) && /[ыэ]/i.test(sample) && !/[іїјўћђ]/i.test(sample) ? "rus" : language;
}

import { francAll } from "franc-min";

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
const SNIPPETS = 16;
const FEWEST_HAN = 50;
const CHINESE_BELOW_KANA = 0.01;
const JAPANESE_ABOVE_KANA = 0.05;
/**
 * The declared language is believed when its score is at least this part of the best one. Only akin languages, and
 * those of a text in two languages, come so close.
 */
const LEAST_LIKELY_SCORE = 0.98;
const RUSSIAN_TAKEN_FOR = ["bul", "srp", "bos", "ukr", "bel"];

/** The letters of the scripts that books are written in, and how much one of them says beside a Latin letter. */
const SCRIPTS: readonly [letters: string, weight: number][] = [
  ["\\p{Script=Latin}", 1],
  ["\\p{Script=Cyrillic}", 2],
  ["\\p{Script=Hangul}", 4],
  ["\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}ー", 4],
];
const OTHER_SCRIPTS = `(?![${SCRIPTS.map(([letters]) => letters).join("")}])\\p{L}`;
const LETTERS = [
  ...SCRIPTS.map(([letters, weight]) => ({ letters: `[${letters}]`, weight })),
  { letters: OTHER_SCRIPTS, weight: 1 },
];

/**
 * The ISO 639-3 code of the text's language, or null when the text does not tell. What the file declares is believed if
 * books can be in that language and the text doesn't speak against it: many programs declare the language of their windows.
 */
export function detectIso3(text: string | null | undefined, declared?: string): string | null {
  if (!text || text.length < SHORTEST_TEXT) return null;
  const pieces = inMainScript(detectionPieces(detectionBody(text)));
  const sample = pieces.join(" ");
  const scores = scoresOf(pieces);
  const [best] = [...scores].reduce((most, next) => (next[1] > most[1] ? next : most));
  const language = correctCyrillic(correctHanKana(best, sample), sample);
  const declaredIso3 = iso3Of(declared);
  const isOther =
    text.length > PIECE_LENGTH &&
    Object.hasOwn(ISO3_TO_APP_LANGUAGE, language) &&
    (scores.get(declaredIso3 ?? "") ?? 0) < (scores.get(best) ?? 0) * LEAST_LIKELY_SCORE;
  if (declaredIso3 && !isOther && isInScriptOf(declaredIso3, sample)) return declaredIso3;
  return language === "und" ? null : language;
}

/** The reading language of a book; English when its text says nothing. */
export function detectBookLanguage(text: string, declared?: string): string {
  return bookLanguageOf(detectIso3(text, declared));
}

export function bookLanguageOf(iso3: string | null): string {
  return ISO3_TO_APP_LANGUAGE[iso3 ?? ""] ?? "en";
}

/** A Project Gutenberg text without the English header and licence around the work. */
function detectionBody(text: string): string {
  const start = /\*{3}\s*START OF[^\n]*\n/i.exec(text.slice(0, START_MARKER_LIMIT));
  const body = start ? text.slice(start.index + start[0].length) : text;
  const end = body.search(/\*{3}\s*END OF/i);
  return end < 0 ? body : body.slice(0, end);
}

/**
 * Three pieces to tell the language by. The beginning may be a title page or a foreword, and any place a quotation, so
 * there is one from further on, and one that is put together from the whole text.
 */
function detectionPieces(body: string): string[] {
  const second = Math.floor(body.length * SECOND_PIECE_AT);
  const step = body.length / SNIPPETS;
  const snippets = Array.from({ length: SNIPPETS }, (_, at) => {
    const start = Math.floor(at * step);
    return body.slice(start, start + Math.min(step, PIECE_LENGTH / SNIPPETS));
  });
  return [body.slice(0, PIECE_LENGTH), body.slice(second, second + PIECE_LENGTH), snippets.join(" ")];
}

/**
 * Keeps only the letters of the text's main script: a few Latin names would make the detector take a Korean text for
 * English.
 */
function inMainScript(pieces: readonly string[]): string[] {
  const sample = pieces.join(" ");
  const weights = LETTERS.map(({ letters, weight }) => (sample.match(new RegExp(letters, "gu"))?.length ?? 0) * weight);
  const main = LETTERS[weights.indexOf(Math.max(...weights))]?.letters;
  return pieces.map((piece) => piece.replace(new RegExp(`(?!${main})\\p{L}`, "gu"), ""));
}

/**
 * Adds up the scores of all pieces, since the detector hears only the beginning of a text. The second piece, most
 * surely from the work itself, counts twice.
 */
function scoresOf(pieces: readonly string[]): Map<string, number> {
  const [first = [], second = [], snippets = []] = pieces.map((piece) => francAll(piece));
  const scores = new Map<string, number>();
  for (const [language, score] of [first, second, second, snippets].flat()) {
    scores.set(language, (scores.get(language) ?? 0) + score);
  }
  if (scores.size > 1) scores.delete("und");
  return scores;
}

/** The ISO 639-3 code of a declared language: files declare "de", "de-AT", "ger" or nothing of use. */
function iso3Of(declared: string | undefined): string | undefined {
  try {
    const language = new Intl.Locale(declared?.trim().replaceAll("_", "-") ?? "").language;
    return Object.keys(ISO3_TO_APP_LANGUAGE).find((iso3) => ISO3_TO_APP_LANGUAGE[iso3] === language);
  } catch {
    return undefined;
  }
}

/**
 * Whether the text is in the script of a declared language. Never for Chinese, Japanese and Korean: the detector knows
 * them by their script, so its own answer is the better one.
 */
function isInScriptOf(iso3: string, sample: string): boolean {
  if (["jpn", "cmn", "kor"].includes(iso3)) return false;
  return (iso3 === "rus" ? /\p{Script=Cyrillic}/u : /\p{Script=Latin}/u).test(sample);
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

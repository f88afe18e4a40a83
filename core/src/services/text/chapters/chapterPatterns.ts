import { CHAPTER_KEYWORD_DATA, type KeywordEntry } from "./chapterKeywordData.ts";
import {
  APPENDIX,
  chaptersInWords,
  LANGUAGES_COUNTING_IN_WORDS,
  SHORTENED_CHAPTER,
  volumesInWords,
} from "./headingsInWords.ts";

const NUMERAL = String.raw`(?:[IVXLCDM]+|\d+)`;
const TERM = String.raw`(?=[\s.,;:)\-]|$)`;
const SCRIPT_NUMERALS = {
  "{CN_NUM}": String.raw`[一二三四五六七八九十百千万零○〇壹贰叁肆伍陆柒捌玖拾佰仟萬\d]{1,12}`,
  "{JP_NUM}": String.raw`[一二三四五六七八九十百千\d０-９]{1,8}`,
  "{KR_NUM}": String.raw`[일이삼사오육칠팔구십백천\d]{1,6}`,
};

const REGEX_METACHARS = /[.{+*[\\]/;
const KEYWORD_END = String.raw`(\s+|$)`;

/** Stands in for `\w`, which knows ASCII letters only, also under the Unicode flag. */
const WORD = String.raw`[\p{L}\p{N}_]`;
const NOT_WORD = String.raw`[^\p{L}\p{N}_]`;
const WORD_BOUNDARY = `(?:(?<=${WORD})(?!${WORD})|(?<!${WORD})(?=${WORD}))`;

const CASE_INSENSITIVE_LANGS = new Set(CHAPTER_KEYWORD_DATA.caseInsensitiveLangs);
const { chapterKeywords, volumeKeywords } = CHAPTER_KEYWORD_DATA;

export const UNIVERSAL_PATTERNS = [
  ...CHAPTER_KEYWORD_DATA.universalPatterns.map((text) => new RegExp(text, "u")),
  SHORTENED_CHAPTER,
  APPENDIX,
];

/** How chapters begin in a language. The patterns match at the start of trimmed lines; a language without a row has none. */
export const chapterPatternsFor = (iso3: string): RegExp[] => [
  ...keywordPatterns(chapterKeywords, iso3),
  ...chaptersInWords(iso3),
];
export const volumePatternsFor = (iso3: string): RegExp[] => [
  ...keywordPatterns(volumeKeywords, iso3),
  ...volumesInWords(iso3),
];

/** How chapters begin in any language. Plain keywords are left out, since those of 80 languages would match too much. */
export const allChapterFragments = (): RegExp[] => [
  ...fragmentsOf(chapterKeywords),
  ...LANGUAGES_COUNTING_IN_WORDS.flatMap(chaptersInWords),
];
export const allVolumeFragments = (): RegExp[] => [
  ...fragmentsOf(volumeKeywords),
  ...LANGUAGES_COUNTING_IN_WORDS.flatMap(volumesInWords),
];

/** What stands above a printed table of contents, beside the words of the keyword tables. */
const MORE_TOC_MARKERS =
  "Inhaltsverzeichnis|Inhaltsübersicht|Sommaire|Tabla de contenidos?|Contenidos?|Conteúdo|Inhoudsopgave|" +
  "Innehållsförteckning|Indhold|Indholdsfortegnelse|Innhold|Sisällys|Sisällysluettelo|Obsah|Cuprins|Turinys|Tartalomjegyzék|" +
  "İçindekiler|Mục lục|Зміст|Съдържание|Садржај|Περιεχόμενα|目\\s*[录錄次]|차례|목차|فهرست|المحتويات";

export const tocMarkerPatterns = (): RegExp[] =>
  [...CHAPTER_KEYWORD_DATA.tocMarkers, `(?:${MORE_TOC_MARKERS})`].map(
    (marker) => new RegExp(String.raw`^${marker}\.?$`, "iu"),
  );

/** The same patterns as one for each set of flags, which a long text gets through ten times as fast. */
export function joinPatterns(patterns: readonly RegExp[]): RegExp[] {
  const byFlags = Map.groupBy(patterns, (pattern) => pattern.flags);
  return Array.from(byFlags, ([flags, group]) => {
    const alternatives = group.map((pattern) => pattern.source.replace(/^\^/, "")).join("|");
    return new RegExp(`^(?:${alternatives})`, flags);
  });
}

type KeywordTable = Record<string, readonly KeywordEntry[]>;

function keywordPatterns(table: KeywordTable, iso3: string): RegExp[] {
  const flags = CASE_INSENSITIVE_LANGS.has(iso3) ? "iu" : "u";
  return (table[iso3] ?? []).map((entry) => buildPattern(expandEntry(entry), flags));
}

function expandEntry(entry: KeywordEntry): string {
  if (typeof entry === "string") {
    return entry.replace(/\{(?:CN|JP|KR)_NUM\}/g, (name) => SCRIPT_NUMERALS[name as keyof typeof SCRIPT_NUMERALS]);
  }
  const numbers = [...(entry.extras ?? []), NUMERAL].join("|");
  const rejected = entry.rejectAfter ? `(?!${entry.rejectAfter})` : "";
  return String.raw`${entry.num}\s+(?:${numbers})${rejected}${TERM}`;
}

function buildPattern(text: string, flags: string): RegExp {
  const unicodeText = text
    .replaceAll(String.raw`\w`, () => WORD)
    .replaceAll(String.raw`\W`, () => NOT_WORD)
    .replaceAll(String.raw`\b`, () => WORD_BOUNDARY);
  return new RegExp(`^${unicodeText}${REGEX_METACHARS.test(text) ? "" : KEYWORD_END}`, flags);
}

function fragmentsOf(table: KeywordTable): RegExp[] {
  const patterns = Object.keys(table).flatMap((iso3) => keywordPatterns(table, iso3));
  const fragments = patterns.filter((pattern) => !pattern.source.endsWith(KEYWORD_END));
  return [...new Map(fragments.map((pattern) => [String(pattern), pattern])).values()];
}

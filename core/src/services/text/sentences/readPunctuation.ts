import { decodeHTML } from "entities";
import { CJK } from "#core/base/language/cjk.ts";
import { withoutMistakes } from "./mistakenMarks.ts";

/** Shortened words that stand before a name or in mid-sentence, so that their full stop ends none. */
const ABBREVIATIONS =
  "Mr|Mrs|Ms|Messrs|[Dd]r|[Pp]rof|[Rr]ev|Hon|Capt|Col|Gen|Lt|Maj|Sgt|Ste?|vs?|cf|Op|e\\.g|i\\.e|Hr|Fr|Frl|Ew|bzw|vgl|" +
  "d\\. ?h|u\\. ?a|MM|Mme|Mlle|Mgr|Srs?|Sras?|Srta|Exm[oa]|Sig|[Dd]ott|[Aa]vv|[Dd]hr|[Mm]evr|гр|св|ул|т\\. ?е|" +
  // After a number they are a year and centimetres.
  "(?<!\\d )(?:г|[Сс]м)|د|डॉ|पं";
/** A short word before a number is shortened, as in "No. 5", and so are these. */
const LONGER_BEFORE_NUMBERS =
  "[Ss]ept|[Ff]ebr|[Jj]anv|[Ff]évr|[Jj]uil|февр|сент|нояб|[Cc]hap|[Ff]igs|[Pp]ágs|[Aa]pprox|[Aa]bschn|Matth|табл|разд";
/** German words behind which "3." means "third". */
const BEFORE_ORDINALS = "(?<!I )[Aa]m|[Ii]m|[Vv]om|[Zz]u[mr]|[Bb]eim|[Dd](?:e[rnms]|ie|as)|bis|und";
const WORD_START = "(?<![\\p{L}\\p{M}\\p{N}])";
const BLANK = "[^\\S\\n]";

/** A full stop between two patterns. The blank behind it may stand among signs that take the place of a line end. */
const fullStops = (before: string, after: string, flags: string) =>
  new RegExp(`(?<=${before})\\.(?=\\u200B*${BLANK}\\u200B*${after})`, flags);
/** Full stops that end no sentence, whatever follows them. */
const FULL_STOPS_WITHIN = [
  fullStops(`${WORD_START}(?:${ABBREVIATIONS})`, "", "gu"),
  // Initials, and what is shortened like "z. B."; "I" is a word, and chapters have the numbers "V" and "X".
  fullStops(`${WORD_START}\\p{L}`, "\\p{L}\\.", "gu"),
  fullStops(`${WORD_START}(?:[^\\P{Lu}IVXЯ]|(?<=\\p{Lu}[.,] ?)\\p{L})`, "", "gu"),
  // "V. Exa." is the Portuguese for "Your Excellency".
  fullStops(`${WORD_START}V`, "Ex(?:as?|c)?\\.", "gu"),
  // "No. 5", "Vol. II"
  fullStops(`${WORD_START}(?:[\\p{Lu}\\p{Ll}]{1,3}|${LONGER_BEFORE_NUMBERS})`, "(?:\\d|[IVXLC]{2,}\\b)", "gu"),
  fullStops(`${WORD_START}(?:${BEFORE_ORDINALS}) \\d{1,2}`, "", "gu"),
  // The number of a heading or of a list's item.
  fullStops(`^${BLANK}*(?:[IVXLC]+|\\d{1,3})|[.!?:]${BLANK}\\d{1,3}`, "", "gmu"),
];

/** What the segmenter's rules take for something else, and what they should find there. */
const READ_AS: readonly [RegExp, string][] = [
  ...FULL_STOPS_WITHIN.map((fullStop): [RegExp, string] => [fullStop, ","]),
  // The number of a note belongs to the sentence before it.
  [
    /(?<=(?:\p{L}[.!?]|[。！？])["”’»)」』]{0,3})(?:\[\d+\]|[¹²³⁰-⁹]+)|(?<=\p{Ll}{3}[.!?]["”’»)]{0,3})\d{1,3}(?=\s)/gu,
    ")",
  ],
  // A sentence that begins with a number: "He left. 19 people stayed."
  [/(?=\d)(?<=(?:\p{L}{4}\.|[!?])["”’»)]{0,3}[^\S\n])\d(?:[\d.,]*\d)?(?=[.,]?[^\S\n]+\p{Ll})/gu, "A"],
  // "Who is it? -Nobody."
  [/(?=[-–—])(?<=[.!?…]["”»)]{0,2}[^\S\n])[-–—](?=[^\S\n]?[¿¡«"“]*\p{Lu}(?!\.))/gu, "A"],
  // « Oui ! »
  [/(?<!\s)[^\S\n]+(?=[»”›]+(?:[\s,.;:!?)—–-]|$))/g, ")"],
  // Without a blank before it, an opening mark passes for a closing one.
  [new RegExp(`(?<=[${CJK}”’])[「『（《〈【〔［｛“‘([]+`, "g"), "一"],
  // A sentence goes on with a particle after what it quotes.
  [/[.!?。！？](?=[”’」』）)]+(?:[とのをがはに]|って|など|[가-힣]))/g, ","],
  // “Who?” he asked.
  [/[!?]/g, "."],
];

/**
 * The text with marks by which the platform's segmenter finds the sentences that a reader sees. It stays as long as it
 * was, so that offsets hold in both.
 */
export function readPunctuation(text: string): string {
  const decoded = withoutMistakes(text).replace(/&#?\w+;/g, (reference) =>
    (decodeHTML(reference).trim() || " ").charAt(0).repeat(reference.length),
  );
  const paired = decoded.replace(
    /("+)([^"\n]*)\1/g,
    (_, { length }: string, quoted: string) => "“".repeat(length) + quoted + "”".repeat(length),
  );
  return READ_AS.reduce(
    (read, [pattern, character]) => read.replace(pattern, (found) => character.repeat(found.length)),
    paired,
  );
}

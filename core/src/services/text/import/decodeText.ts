import { decodeBytes } from "./decodeBytes.ts";
import { findLatinEncoding } from "./latinEncodings.ts";

const MARKS: readonly [encoding: string, bytes: number[]][] = [
  ["utf-8", [0xef, 0xbb, 0xbf]],
  ["utf-16le", [0xff, 0xfe]],
  ["utf-16be", [0xfe, 0xff]],
];

/** A pattern for letters among others of their alphabet. Beside Latin ones they are accented letters, as in the Dutch "één". */
const amongOthers = (letters: string, alphabet: string) =>
  new RegExp(
    `(?<![A-Za-z][${alphabet}]?)[${letters}](?![${alphabet}]?[A-Za-z])(?:(?=[${alphabet}])|(?<=[${alphabet}]{2}))`,
    "g",
  );
const RUSSIAN_LETTERS = amongOthers("оеаинтсрвля", "а-яё");
const GREEK_LETTERS = amongOthers("αοιετσνηυρπκμλςάέήίόύώΆ", "α-ώΆ");

/**
 * Encodings that nothing in the file gives away. Read in the wrong one, a text shows rare characters; read in the right
 * one, the commonest characters of its languages make up at least this share of all that isn't ASCII.
 */
const LEGACY_ENCODINGS: readonly [encoding: string, common: RegExp, leastShare: number][] = [
  ["shift_jis", /[ぁ-んァ-ヶー、。「」]/g, 0.25],
  ["euc-jp", /[ぁ-んァ-ヶー、。「」]/g, 0.25],
  ["gb18030", /[的一是不了在人有我他她这那个们来到说大上为子你之以而其也无日天山风云花月春江，。“”《》]/g, 0.15],
  ["big5", /[的一是不了在人有我他她這那個們來到說大上為子你之以而其也無日天山風雲花月春江，。「」《》]/g, 0.15],
  ["euc-kr", /[이다는에의을를가은하고지도로사기서리아한어나대시있그자인정해일것수보었]/g, 0.25],
  ["windows-1251", RUSSIAN_LETTERS, 0.45],
  ["koi8-r", RUSSIAN_LETTERS, 0.45],
  ["ibm866", RUSSIAN_LETTERS, 0.45],
  ["x-mac-cyrillic", RUSSIAN_LETTERS, 0.45],
  ["iso-8859-5", RUSSIAN_LETTERS, 0.45],
  ["windows-1253", GREEK_LETTERS, 0.6],
  ["iso-8859-7", GREEK_LETTERS, 0.6],
  ["windows-1255", amongOthers("יוהלאמתרבש", "א-ת"), 0.45],
  ["windows-1256", amongOthers("اليمونرتبة", "ء-ي"), 0.45],
];
/** The signs that begin the Japanese words of old e-mails, whose letters are bytes of ASCII. */
const JAPANESE_SHIFTS = ["\u001b$@", "\u001b$B"];
const ESCAPE = 0x1b;
/** The blank that doesn't break a line, on Windows and on older systems. */
const HARD_BLANKS = [0xa0, 0xff];
const SAMPLE_BYTES = 64 * 1024;
const LEAST_WIDE_BLANKS = 0.001;

const BACKSPACE = "\b";
const ESCAPE_SIGN = "\u001b";
/** How printers and terminals set in bold, underline or colour: a letter struck twice, or signs that say so. */
const STRUCK_AGAIN = new RegExp(`[^\\n]${BACKSPACE}`, "gu");
const TERMINAL_SIGNS = new RegExp(String.raw`${ESCAPE_SIGN}\[[\d;]*m`, "g");

/** Line ends of any system. Programs that change them in both directions leave more than one carriage return. */
const LINE_END = /(?<!\r)\r+\n|\r/g;
const PAGE_END = /\n\f|\f\n?/g;

const MAX_BROKEN_SHARE = 0.02;
/** How many characters may be broken of all, in texts with few that can break, such as English ones. */
const MAX_BROKEN_PER_CHARACTER = 1 / 10_000;
const MAX_CONTROL_SHARE = 0.001;

/**
 * Reads a text in the encoding that it was saved in: the one of its byte-order mark, UTF-8 where the bytes are UTF-8,
 * the declared one, or the one that its characters speak for. Line ends come out as line feeds. Throws when nothing
 * fits, since a text read in the wrong encoding is lost.
 */
export function decodeText(bytes: Uint8Array, declared?: string): string {
  const [marked, mark] = MARKS.find(([, signs]) => signs.every((byte, at) => bytes[at] === byte)) ?? ["", []];
  const body = bytes.subarray(mark.length);
  for (const encoding of possibleEncodings(body, marked, declared)) {
    const decoded = decodeAs(encoding, body);
    const text = decoded && asPrinted(decoded);
    if (text !== null && isIntact(text, encoding)) return text.replace(LINE_END, "\n").replace(PAGE_END, "\n");
  }
  throw new Error("the text is in no known encoding");
}

/** The text as a reader at a printer or a terminal saw it. */
function asPrinted(text: string): string {
  const plain = text.includes(BACKSPACE) ? text.replace(STRUCK_AGAIN, "") : text;
  return plain.includes(ESCAPE_SIGN) ? plain.replace(TERMINAL_SIGNS, "") : plain;
}

function* possibleEncodings(bytes: Uint8Array, marked: string, declared: string | undefined): Generator<string> {
  const wide = wideEncoding(bytes);
  if (wide) yield wide;
  const beginning = bytes.subarray(0, SAMPLE_BYTES);
  if (beginning.includes(ESCAPE)) {
    const characters = new TextDecoder("latin1").decode(beginning);
    if (JAPANESE_SHIFTS.some((shift) => characters.includes(shift))) yield "iso-2022-jp";
  }
  yield "utf-8";
  if (declared) yield declared;
  const firstForeign = bytes.findIndex((byte) => byte > 0x7f);
  const start = Math.max(0, Math.min(firstForeign - 1, bytes.length - SAMPLE_BYTES));
  const sample = withoutIndents(bytes.subarray(start, start + SAMPLE_BYTES));
  const likely = LEGACY_ENCODINGS.flatMap(([encoding, common, leastShare]) => {
    const text = decodeAs(encoding, sample) ?? "";
    const share = (text.match(common)?.length ?? 0) / Math.max(1, foreignCharacters(text));
    return share >= leastShare ? [{ encoding, share }] : [];
  });
  // Those of one language differ in a few letters only.
  for (const { encoding } of likely.sort((a, b) => b.share - a.share)) yield encoding;
  const latin = findLatinEncoding(sample);
  if (latin) yield latin;
  // The mark of another encoding may have been put before a text.
  if (marked) yield marked;
}

/** The blanks that don't break, with which some programs indent, are Russian letters in other encodings. */
function withoutIndents(sample: Uint8Array): Uint8Array {
  return sample.filter(
    (byte, at) => !HARD_BLANKS.includes(byte) || (byte !== sample[at - 1] && byte !== sample[at + 1]),
  );
}

/** UTF-16 without a mark: one byte of its blanks and line ends is zero, in Chinese texts of hardly anything else. */
function wideEncoding(bytes: Uint8Array): string | undefined {
  const sample = bytes.subarray(0, SAMPLE_BYTES);
  if (!sample.includes(0)) return undefined;
  const isBlank = (byte: number | undefined) => byte === 0x0a || byte === 0x0d || byte === 0x20;
  let little = 0;
  let big = 0;
  for (let at = 0; at < sample.length; at += 2) {
    if (sample[at + 1] === 0 && isBlank(sample[at])) little += 1;
    if (sample[at] === 0 && isBlank(sample[at + 1])) big += 1;
  }
  if (Math.max(big, little) < sample.length * LEAST_WIDE_BLANKS) return undefined;
  return little > big ? "utf-16le" : "utf-16be";
}

function foreignCharacters(text: string): number {
  let count = 0;
  for (let at = 0; at < text.length; at += 1) if (text.charCodeAt(at) > 0x7f) count += 1;
  return count;
}

function decodeAs(encoding: string, bytes: Uint8Array): string | null {
  try {
    return decodeBytes(encoding, bytes);
  } catch {
    // A file may declare an encoding that doesn't exist.
    return null;
  }
}

/**
 * One torn character in a long text is no reason to refuse it; a text full of them was read wrongly. In UTF-8 there may be
 * dashes and quotation marks that another program has taken for controls.
 */
function isIntact(text: string, encoding: string): boolean {
  let foreign = 0;
  let broken = 0;
  let controls = 0;
  for (let at = 0; at < text.length; at += 1) {
    const unit = text.charCodeAt(at);
    if (unit >= 0xa0) {
      foreign += 1;
      if (unit === 0xfffd) broken += 1;
    } else if (
      (unit > 0x7f && encoding !== "utf-8") ||
      unit === 0x7f ||
      (unit < 0x20 && (unit < 0x09 || unit > 0x0d))
    ) {
      controls += 1;
    }
  }
  const isTorn =
    broken > foreign * MAX_BROKEN_SHARE && (broken > text.length * MAX_BROKEN_PER_CHARACTER || broken * 2 > foreign);
  return !isTorn && controls <= Math.max(1, text.length * MAX_CONTROL_SHARE);
}

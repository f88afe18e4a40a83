import { DOS_CENTRAL, DOS_WESTERN, decodeBytes } from "./decodeBytes.ts";

const GERMAN = "äöüß";
const FRENCH = "àâæçèéêëîïôœùûüÿ";
const SPANISH = "áéíñóúü";
const ITALIAN = "àèéìíîòóùú";

/**
 * The letters beyond ASCII in which languages are written, for each encoding that has them. Most bytes are a letter in
 * every encoding, but only in the right one do they all belong to one language, or to the two of a bilingual book.
 */
const ALPHABETS_BY_ENCODING: Record<string, readonly string[]> = {
  "windows-1252": [
    GERMAN + FRENCH,
    GERMAN + SPANISH,
    GERMAN + ITALIAN,
    FRENCH + SPANISH,
    "àáâãçéêíóôõúü",
    "áéèëïíóöüú",
    "åäöæøé",
    "áæéíðóöþúý",
    "àçèéíïòóúü",
  ],
  "windows-1250": ["áčďéěíňóřšťúůýž", "ąćęłńóśźż", "áéíóöőúüű", "áäčďéíĺľňóôŕšťúýž", "čćđšž", "ăâîşţ"],
  "windows-1254": ["âçğıîöşûüİ"],
};
/** The same languages on other systems. */
ALPHABETS_BY_ENCODING["iso-8859-15"] = ALPHABETS_BY_ENCODING["windows-1252"] ?? [];
ALPHABETS_BY_ENCODING["iso-8859-2"] = ALPHABETS_BY_ENCODING["windows-1250"] ?? [];
ALPHABETS_BY_ENCODING[DOS_WESTERN] = ALPHABETS_BY_ENCODING["windows-1252"] ?? [];
ALPHABETS_BY_ENCODING[DOS_CENTRAL] = ALPHABETS_BY_ENCODING["windows-1250"] ?? [];
ALPHABETS_BY_ENCODING.macintosh = ALPHABETS_BY_ENCODING["windows-1252"] ?? [];

const SIGNS = "‘’‚“”„‹›«»–—…¡¿·°§©®†•€£\u00a0\u00ad";
/** A quotation mark that opens right after a letter, or a capital in the middle of a word. */
const MISPLACED = /^(?:\p{L}[‚„]|\p{Ll}\p{Lu})$/u;
const BYTES = Uint8Array.from({ length: 256 }, (_, byte) => byte);
const LEAST_SHARE = 0.9;
/** Letters that are as rare belong to foreign names. */
const RARE = 0.002;

/** The encoding in which a text spells a European language in Latin letters; undefined when there is none. */
export function findLatinEncoding(sample: Uint8Array): string | undefined {
  const foreign = foreignBytes(sample);
  const total = foreign.reduce((sum, { count }) => sum + count, 0);
  let bestShare = LEAST_SHARE;
  let best: string | undefined;
  for (const [encoding, alphabets] of Object.entries(ALPHABETS_BY_ENCODING)) {
    // Here the quotation marks of the others are Italian letters.
    if (encoding === "macintosh" && bestShare > LEAST_SHARE) break;
    if (best === undefined && total <= sample.length * RARE) best = encoding;
    const characters = decodeBytes(encoding, BYTES);
    const countOf = (holds: (character: string, before: string) => boolean) =>
      foreign.reduce(
        (sum, { byte, before, count }) => sum + (holds(characters.charAt(byte), characters.charAt(before)) ? count : 0),
        0,
      );
    const misplaced = countOf((character, before) => MISPLACED.test(before + character));
    for (const alphabet of alphabets) {
      const letters = new Set(alphabet + alphabet.toUpperCase() + SIGNS);
      const share = (countOf((character) => letters.has(character)) - misplaced) / total;
      if (share <= bestShare) continue;
      bestShare = share;
      best = encoding;
    }
  }
  return best;
}

/** The bytes beyond ASCII with those before them, and how often they stand so. */
function foreignBytes(sample: Uint8Array): { byte: number; before: number; count: number }[] {
  const counts = new Map<number, number>();
  for (let at = 0; at < sample.length; at += 1) {
    const byte = sample[at] as number;
    if (byte < 0x80) continue;
    const pair = ((sample[at - 1] ?? 0) << 8) + byte;
    counts.set(pair, (counts.get(pair) ?? 0) + 1);
  }
  return Array.from(counts, ([pair, count]) => ({ byte: pair & 0xff, before: pair >> 8, count }));
}

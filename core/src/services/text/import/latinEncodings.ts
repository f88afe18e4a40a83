import { DOS_LATIN, decodeBytes } from "./decodeBytes.ts";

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
ALPHABETS_BY_ENCODING[DOS_LATIN] = ALPHABETS_BY_ENCODING["windows-1252"] ?? [];
ALPHABETS_BY_ENCODING.macintosh = ALPHABETS_BY_ENCODING["windows-1252"] ?? [];

const SIGNS = "‘’‚“”„‹›«»–—…¡¿·°§©®†•€£\u00a0\u00ad";
/** A quotation mark that opens right after a letter, or a capital in the middle of a word. */
const MISPLACED = /\p{L}[‚„]|\p{Ll}(?![A-Z])\p{Lu}/gu;
const LEAST_SHARE = 0.9;
/** So few letters are names in a text that is written without them. */
const RARE = 0.002;

/** The encoding in which a text spells a European language in Latin letters; undefined when there is none. */
export function findLatinEncoding(sample: Uint8Array): string | undefined {
  let bestShare = LEAST_SHARE;
  let best: string | undefined;
  for (const [encoding, alphabets] of Object.entries(ALPHABETS_BY_ENCODING)) {
    // Here the quotation marks of the others are Italian letters.
    if (encoding === "macintosh" && bestShare > LEAST_SHARE) break;
    const text = decodeBytes(encoding, sample);
    const foreign = text.match(/\P{ASCII}/gu) ?? [];
    const misplaced = text.match(MISPLACED)?.length ?? 0;
    if (best === undefined && foreign.length <= sample.length * RARE) best = encoding;
    for (const alphabet of alphabets) {
      const letters = new Set(alphabet + alphabet.toUpperCase() + SIGNS);
      const fitting = foreign.filter((character) => letters.has(character)).length;
      const share = (fitting - misplaced) / foreign.length;
      if (share <= bestShare) continue;
      bestShare = share;
      best = encoding;
    }
  }
  return best;
}

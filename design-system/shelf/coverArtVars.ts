import type { CoverArt, CoverScript } from "./coverArt.ts";

interface CoverType {
  family: string;
  style: "normal" | "italic";
  weight: number;
  /** In em. */
  tracking: number;
  lineHeight: number;
  scale: number;
}

const COVER_SERIF = "'Cormorant Garamond', 'EB Garamond', Georgia, serif";

export const COVER_TYPE_PRESETS: Record<CoverScript, CoverType> = {
  latin: { family: COVER_SERIF, style: "normal", weight: 600, tracking: 0.01, lineHeight: 1.16, scale: 1.12 },
  cyrillic: { family: COVER_SERIF, style: "italic", weight: 500, tracking: 0, lineHeight: 1.14, scale: 1.1 },
  cjk: { family: "var(--font-cover-cjk)", style: "normal", weight: 400, tracking: 0.14, lineHeight: 1.34, scale: 1 },
};

const GHOST_SCRIPT = {
  family: "'Pinyon Script', 'Cormorant Garamond', Georgia, cursive",
  style: "normal",
  weight: 400,
  scale: 1.18,
};
const COMPACT_GHOST_PX = 30;
const TITLE_PX = { compact: 11, default: 19 };

const hundredths = (value: number) => Math.round(value * 100) / 100;

/** The custom properties that the stylesheet paints a cover from. */
export function coverArtVars(art: CoverArt): Record<`--gca-${string}`, string | number> {
  const type = COVER_TYPE_PRESETS[art.script];
  const ghost = art.ghostLatin ? GHOST_SCRIPT : { ...type, scale: 1 };
  const base = art.ghostSize <= COMPACT_GHOST_PX ? TITLE_PX.compact : TITLE_PX.default;
  const titleSize = Math.round(base * type.scale);
  return {
    "--gca-blobs": art.blobs,
    "--gca-rotate": `${art.rotate}deg`,
    "--gca-saturate": art.saturate,
    "--gca-blur": `${art.blur}px`,
    "--gca-grain": art.grain,
    "--gca-ghost-family": ghost.family,
    "--gca-ghost-style": ghost.style,
    "--gca-ghost-weight": ghost.weight,
    "--gca-ghost-size": `${hundredths(art.ghostSize * ghost.scale)}px`,
    "--gca-ct-family": type.family,
    "--gca-ct-style": type.style,
    "--gca-ct-weight": type.weight,
    "--gca-ct-lh": type.lineHeight,
    "--gca-ct-size": `${titleSize}px`,
    "--gca-ct-track": `${hundredths(titleSize * type.tracking)}px`,
  };
}

const BREAKS_ANYWHERE = /[\u3040-\u30ff\u4e00-\u9fff]/u;
const HANGUL = /[\uac00-\ud7af]/;

/** Lets the stylesheet set a title in a size at which its longest word stays whole. */
export function coverTitleVars(title: string): Record<`--gca-${string}`, string | number | undefined> {
  const words = title.split(/[\s\u2010-\u2015\u3040-\u30ff\u4e00-\u9fff-]+/);
  const isCjk = BREAKS_ANYWHERE.test(title) || HANGUL.test(title);
  const widths = words.map((word) => widthInEm(word, isCjk));
  return {
    "--gca-ct-word": hundredths(Math.max(1, ...widths)),
    // Spaced out like characters, the letters of a word fall apart.
    ...(isCjk && /\p{Script=Latin}{2}/u.test(title) && { "--gca-ct-track": "0px" }),
    "--gca-ct-break": HANGUL.test(title) && !BREAKS_ANYWHERE.test(title) ? "keep-all" : undefined,
  };
}

/** How wide a word is, about, when the cover's faces draw it; rather too wide than too narrow. */
function widthInEm(word: string, isCjk: boolean): number {
  return [...word].reduce((sum, letter) => {
    if (HANGUL.test(letter)) return sum + 1.14;
    // The faces for Chinese, Japanese and Korean draw other letters wider.
    return sum + letterInEm(letter) * (isCjk ? 1.15 : 1);
  }, 0);
}

function letterInEm(letter: string): number {
  if (/[mwшщюжфMWШЩЮЖФ]/.test(letter)) return 0.8;
  if (/\p{Lu}/u.test(letter)) return 0.68;
  return /[fijlrt.,:;'’!]/.test(letter) ? 0.34 : 0.5;
}

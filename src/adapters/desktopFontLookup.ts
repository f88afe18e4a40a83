/*
 * Holds the list of fonts and answers from it: one font by its id, the fonts for given scripts, or
 * a CSS font-family value. A composed stack starts with the chosen font, if there is one, and goes
 * on with the East Asian families and common serifs, so that characters which the first font lacks
 * are still drawn.
 */
import type { FontEntry, FontLookup } from "#core/base/registry/fontLookup.ts";

/**
 * The order counts, as fontsForSubsets keeps it. Family names carry their own CSS quotes, because
 * they go into the stack as they are.
 */
const FONTS: FontEntry[] = [
  {
    id: "eb-garamond",
    displayName: "EB Garamond",
    primaryFamily: '"EB Garamond"',
    subsets: ["latin", "latin-ext", "cyrillic", "cyrillic-ext", "greek", "greek-ext", "vietnamese"],
    hint: "Classic book serif",
    license: "OFL",
  },
  {
    id: "cormorant-garamond",
    displayName: "Cormorant Garamond",
    primaryFamily: '"Cormorant Garamond"',
    subsets: ["latin", "latin-ext", "cyrillic", "cyrillic-ext", "vietnamese"],
    hint: "Light display serif",
    license: "OFL",
  },
  {
    id: "lxgw-wenkai-tc",
    displayName: "LXGW WenKai TC",
    primaryFamily: '"LXGW WenKai TC"',
    subsets: ["chinese-traditional", "latin", "latin-ext", "cyrillic", "cyrillic-ext", "greek", "greek-ext"],
    hint: "Brush-like Kai",
    license: "OFL",
  },
  {
    id: "noto-serif-sc",
    displayName: "Noto Serif SC",
    primaryFamily: '"Noto Serif SC Variable"',
    marksFamily: '"Noto Serif Marks"',
    subsets: ["chinese-simplified", "latin", "latin-ext", "cyrillic"],
    hint: "Song serif, simplified",
    license: "OFL",
  },
  {
    id: "noto-serif-jp",
    displayName: "Noto Serif JP",
    primaryFamily: '"Noto Serif JP Variable"',
    subsets: ["japanese", "latin", "latin-ext", "cyrillic"],
    hint: "Mincho serif",
    license: "OFL",
  },
  {
    id: "noto-serif-kr",
    displayName: "Noto Serif KR",
    primaryFamily: '"Noto Serif KR Variable"',
    subsets: ["korean", "latin", "latin-ext", "cyrillic"],
    hint: "Myeongjo serif",
    license: "OFL",
  },
];

/**
 * These names must equal the primaryFamily values above, since nothing derives them from the list.
 */
const CJK_FALLBACK_STACK =
  '"LXGW WenKai TC", "Noto Serif SC Variable", "Noto Serif JP Variable", "Noto Serif KR Variable"';
const SERIF_FALLBACK_STACK = 'Georgia, "Times New Roman", serif';

/** The fonts that the program ships. */
export const desktopFontLookup: FontLookup = {
  findFont: (id) => FONTS.find((font) => font.id === id) ?? null,
  // One shared subset is enough: ["greek"] gives EB Garamond and LXGW WenKai TC. No subsets give
  // no fonts.
  fontsForSubsets: (subsets) => FONTS.filter((font) => font.subsets.some((subset) => subsets.includes(subset))),
  composeFontStack: (font) =>
    [...(font ? [font.primaryFamily] : []), CJK_FALLBACK_STACK, SERIF_FALLBACK_STACK].join(", "),
  defaultFontId: "eb-garamond",
};

import { limitCjkFamilies } from "./cjkFamilies.ts";
import { fontLoader } from "./fontLoader.ts";

/** Loads what further texts need that are drawn like that of an element. */
export function pageFontLoader(element: HTMLElement): ReturnType<typeof fontLoader> {
  const { fontStyle, fontWeight, fontSize, fontFamily } = getComputedStyle(element);
  // Ideographs are as wide in the other families, and a browser that misses one looks there.
  return fontLoader(document.fonts, `${fontStyle} ${fontWeight} ${fontSize} ${limitCjkFamilies(fontFamily, 1)}`);
}

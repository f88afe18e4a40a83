import { fontLoader } from "./fontLoader.ts";

/** What has not come by then is drawn in another font. */
const PATIENCE_MS = 3000;

/** Resolves when texts can be drawn in their fonts, or have to be without. */
export type LoadPageFonts = (texts: readonly string[]) => Promise<unknown>;

/** Loads what further texts need that are drawn like that of an element. */
export function pageFontLoader(element: Element): LoadPageFonts {
  const loadFonts = fontLoader(document.fonts, getComputedStyle(element).fontFamily);
  return (texts) => {
    const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
    return Promise.race([loadFonts(texts).catch(() => {}), patience]);
  };
}

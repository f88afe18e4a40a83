/** What it takes to make a face of the page's stylesheets again in a worker, which has none. */
export interface FontFaceSource {
  family: string;
  source: string;
  descriptors: FontFaceDescriptors;
}

/**
 * The upright faces that a CSS font names, each with its characters and weights, so that a worker picks the same files for
 * a text as the page does.
 */
export function collectFontFaces(font: string, styleSheets: Iterable<CSSStyleSheet>): FontFaceSource[] {
  const faces: FontFaceSource[] = [];
  for (const { cssRules } of styleSheets) {
    for (const rule of cssRules) {
      if (!(rule instanceof CSSFontFaceRule)) continue;
      const { style } = rule;
      const family = style.fontFamily.replace(/^["']|["']$/g, "");
      if (!font.includes(family) || !["", "normal"].includes(style.fontStyle)) continue;
      const descriptors = {
        weight: style.fontWeight || "normal",
        unicodeRange: style.getPropertyValue("unicode-range") || "U+0-10FFFF",
        featureSettings: style.getPropertyValue("font-feature-settings") || "normal",
      };
      faces.push({ family, source: style.getPropertyValue("src"), descriptors });
    }
  }
  return faces;
}

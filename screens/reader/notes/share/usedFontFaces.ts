/**
 * The page's faces that an element is drawn with, as a style sheet that needs no other file: a picture of the element can't
 * load any. The large families come in a hundred files each, of which a text needs a few.
 */
export async function usedFontFaces(element: HTMLElement): Promise<string> {
  const text = new Set(Array.from(element.textContent ?? "", (character) => character.codePointAt(0) as number));
  const loaded = new Set([...document.fonts].filter(({ status }) => status === "loaded").map(faceKey));
  const rules = [...document.styleSheets].flatMap(({ cssRules }) => [...cssRules]);
  const used = rules.filter((rule): rule is CSSFontFaceRule => {
    if (!(rule instanceof CSSFontFaceRule)) return false;
    const { fontFamily: family, fontStyle: style, fontWeight: weight } = rule.style;
    const unicodeRange = rule.style.getPropertyValue("unicode-range");
    return loaded.has(faceKey({ family, style, weight, unicodeRange })) && covers(unicodeRange, text);
  });
  return (await Promise.all(used.map(withOwnFile))).join("\n");
}

function faceKey({
  family,
  style,
  weight,
  unicodeRange,
}: Pick<FontFace, "family" | "style" | "weight" | "unicodeRange">) {
  return [family.replace(/["']/g, ""), style || "normal", weight || "400", unicodeRange].join("|");
}

function covers(unicodeRange: string, text: ReadonlySet<number>): boolean {
  const ranges = unicodeRange.split(",").map((range) => {
    const [first = 0, last = first] = range
      .trim()
      .slice(2)
      .split("-")
      .map((point) => Number.parseInt(point, 16));
    return { first, last };
  });
  return [...text].some((point) => ranges.some(({ first, last }) => first <= point && point <= last));
}

async function withOwnFile({ cssText, style, parentStyleSheet }: CSSFontFaceRule): Promise<string> {
  const [source, address = ""] = /url\("?([^")]+)"?\)/.exec(style.getPropertyValue("src")) ?? [];
  if (!source) return cssText;
  const file = await (await fetch(new URL(address, parentStyleSheet?.href ?? document.baseURI))).blob();
  const data = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
  return cssText.replace(source, `url("${data}")`);
}

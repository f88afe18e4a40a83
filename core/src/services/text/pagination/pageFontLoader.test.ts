import { afterEach, expect, test, vi } from "vitest";
import { collectFontFaces } from "./collectFontFaces.ts";
import { pageFontLoader } from "./pageFontLoader.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[string, () => Promise<unknown>]>([
  ["can't be loaded", () => Promise.reject(new Error("offline"))],
  ["never comes", () => new Promise(() => {})],
])("a page doesn't wait for a font that %s", async (_which, load) => {
  vi.useFakeTimers();
  const family = `Font that ${_which}`;
  vi.stubGlobal("document", { fonts: [{ family, unicodeRange: "U+0-FF", weight: "400", style: "normal", load }] });
  vi.stubGlobal("getComputedStyle", () => ({ fontFamily: family }));
  const loaded = pageFontLoader({} as Element)(["It rained."]).then(() => "drawn");
  await vi.advanceTimersByTimeAsync(5000);
  expect(await loaded).toBe("drawn");
});

test("a page waits for a font that comes within two seconds", async () => {
  vi.useFakeTimers();
  const states: string[] = [];
  const load = () => new Promise<void>((resolve) => setTimeout(resolve, 2000)).then(() => states.push("loaded"));
  const face = { family: "Slow font", unicodeRange: "U+0-FF", weight: "400", style: "normal", load };
  vi.stubGlobal("document", { fonts: [face] });
  vi.stubGlobal("getComputedStyle", () => ({ fontFamily: "Slow font" }));
  const drawn = pageFontLoader({} as Element)(["It rained."]).then(() => states.push("drawn"));
  await vi.advanceTimersByTimeAsync(5000);
  await drawn;
  expect(states).toEqual(["loaded", "drawn"]);
});

test("a worker gets the upright faces of the text's fonts", () => {
  class FontFaceRule {
    readonly style: object;
    constructor(fontFamily: string, fontStyle = "", fontWeight = "", others: Record<string, string> = {}) {
      const properties: Record<string, string> = { src: "url(a)", ...others };
      this.style = {
        fontFamily,
        fontStyle,
        fontWeight,
        getPropertyValue: (name: string) => properties[name] ?? "",
      };
    }
  }
  vi.stubGlobal("CSSFontFaceRule", FontFaceRule);
  const latin = { "unicode-range": "U+0-FF", "font-feature-settings": '"palt"' };
  const cssRules = [
    new FontFaceRule('"Book"'),
    new FontFaceRule("'Book'", "normal", "600", latin),
    new FontFaceRule('"Book"', "italic"),
    new FontFaceRule("Other"),
    {},
  ];
  expect(collectFontFaces('400 18px "Book", serif', [{ cssRules } as unknown as CSSStyleSheet])).toEqual([
    {
      family: "Book",
      source: "url(a)",
      descriptors: { weight: "normal", unicodeRange: "U+0-10FFFF", featureSettings: "normal" },
    },
    {
      family: "Book",
      source: "url(a)",
      descriptors: { weight: "600", unicodeRange: "U+0-FF", featureSettings: '"palt"' },
    },
  ]);
});

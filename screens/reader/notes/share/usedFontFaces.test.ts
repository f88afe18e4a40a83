// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { usedFontFaces } from "./usedFontFaces.ts";

/** Families with the characters that they have. */
const FACES = [
  ["Latin", "U+0-FF, U+131"],
  ["Not loaded", "U+0-FF"],
  ["Greek", "U+370-3FF"],
  ["Moon", "U+6708"],
] as const;

test("a picture takes along the fonts whose letters it has, each with its file", async () => {
  const sheet = document.createElement("style");
  sheet.textContent = FACES.map(
    ([family, range]) =>
      `@font-face { font-family: "${family}"; src: url("${family}.woff2") format("woff2"); unicode-range: ${range}; }`,
  ).join("\n");
  document.head.append(sheet);
  const fonts = FACES.map(([family, unicodeRange]) => {
    const status = family === "Not loaded" ? "unloaded" : "loaded";
    return { family, unicodeRange, status, style: "normal", weight: "400" };
  });
  Object.defineProperty(document, "fonts", { value: fonts, configurable: true });
  const files = vi.fn(
    async (address: URL) => new Response(address.pathname.replace(/^.*\/(\w+)\.woff2$/, "$1's letters")),
  );
  vi.stubGlobal("fetch", files);

  const card = document.createElement("p");
  card.textContent = "Im Wald 月";
  const rules = await usedFontFaces(card);
  const taken = [...rules.matchAll(/font-family: "?(\w+)"?;[^}]*url\("data:[^,]*,([^"]+)"\)/g)];
  expect(taken.map(([, family, data]) => [family, atob(data!)])).toEqual([
    ["Latin", "Latin's letters"],
    ["Moon", "Moon's letters"],
  ]);
  expect(files).toHaveBeenCalledTimes(2);
  vi.unstubAllGlobals();
});

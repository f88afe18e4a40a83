// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { renderShareCardPng } from "./renderShareCardPng.ts";

/** What the picture would be drawn with: a document without a layout has none. */
const drawn = vi.hoisted(() => ({ font: { cssText: "" } }));
vi.mock("modern-screenshot", () => ({
  domToBlob: async (_card: HTMLElement, look: typeof drawn) => {
    Object.assign(drawn, look);
    return new Blob(["picture"]);
  },
}));

/** Families with the characters that they have. */
const FACES = [
  ["Latin", "U+0-FF, U+131"],
  ["Not loaded", "U+0-FF"],
  ["Greek", "U+370-3FF"],
  ["Moon", "U+6708"],
] as const;

test("a card's picture is as sharp as the card, lies on its paper, and takes along the fonts whose letters it has", async () => {
  const sheet = document.createElement("style");
  sheet.textContent = FACES.map(
    ([family, range]) =>
      `@font-face { font-family: "${family}"; src: url("${family}.woff2") format("woff2"); unicode-range: ${range}; }`,
  ).join("\n");
  document.head.append(sheet);
  // Files are named as seen from the style sheet, wherever the page is.
  Object.defineProperty(sheet.sheet, "href", { value: "https://app.test/assets/fonts.css" });
  document.documentElement.style.setProperty("--panel-bg", "ivory");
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
  expect(await (await renderShareCardPng(card))?.text()).toBe("picture");
  expect(drawn).toMatchObject({ width: 900, scale: 2, type: "image/png", backgroundColor: "ivory" });
  const taken = [...drawn.font.cssText.matchAll(/font-family: "?(\w+)"?;[^}]*url\("data:[^,]*,([^"]+)"\)/g)];
  expect(taken.map(([, family, data]) => [family, atob(data!)])).toEqual([
    ["Latin", "Latin's letters"],
    ["Moon", "Moon's letters"],
  ]);
  expect(files.mock.calls.map(([{ href }]) => href)).toEqual([
    "https://app.test/assets/Latin.woff2",
    "https://app.test/assets/Moon.woff2",
  ]);

  // When a font can't be loaded there is no picture, and nobody waits for one.
  vi.spyOn(console, "error").mockReturnValue();
  files.mockRejectedValueOnce(new Error("offline"));
  expect(await renderShareCardPng(card)).toBeNull();
  vi.unstubAllGlobals();
});

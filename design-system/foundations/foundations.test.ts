// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { iconUrlFor } from "./icons.ts";
import { loadFonts } from "./loadFonts.ts";
import { localizedLanguageName } from "./localizedLanguageName.ts";
import { cssUrl, cssVars, mergeDefaults } from "./markup.ts";

// The names are asked for in an order that shows reuse: "cloud" comes twice but leaves one mask,
// and "nothing" gets the circle's mask, so four requests make three masks.
test("an icon is put into the document once, and a missing one takes no screen down", () => {
  // Silences the message and counts it for the last assertion, where one unknown name must give
  // exactly one error.
  const said = vi.spyOn(console, "error").mockReturnValue();
  const urls = ["cloud", "lock", "cloud", "nothing"].map(iconUrlFor);
  expect(urls).toEqual(["#icon-cloud", "#icon-lock", "#icon-cloud", "#icon-circle"]);
  expect(Array.from(document.querySelectorAll("mask"), ({ id }) => id)).toEqual([
    "icon-cloud",
    "icon-lock",
    "icon-circle",
  ]);
  const lock = document.querySelector("#icon-lock")!;
  expect(lock.querySelector("path")).not.toBeNull();
  // The icon is drawn in a box of 24 by 24, and fills whatever it masks. Only a displayed element can be a mask.
  expect([lock.getAttribute("mask-type"), lock.getAttribute("maskContentUnits")]).toEqual([
    "alpha",
    "objectBoundingBox",
  ]);
  // The drawing is 24 units wide and a bounding box counts as 1, so 24 × 1/24 fills it exactly.
  expect(lock.firstElementChild?.getAttribute("transform")).toBe(`scale(${1 / 24})`);
  expect(lock.closest("svg")?.style.display).toBe("");
  expect(said).toHaveBeenCalledOnce();
});

// Chinese is looked up by script: "zh" as "zh-Hans", "zh-HK" as "zh-Hant". The last id ends in a
// bare "x", which Intl rejects with a RangeError, so the fallback name is used.
test.each([
  ["en", "zh", "Chinese (Simplified)"],
  ["en", "zh-HK", "Chinese (Traditional)"],
  ["de", "fr", "Französisch"],
  ["en", "tlh-nowhere-x", "tlh-nowhere-x"],
])("in %s, %s is called %s", (uiLocale, id, name) => {
  expect(localizedLanguageName(uiLocale, id)).toBe(name);
});

test("the program starts with the letters of its language, and without those that fail or take too long", async () => {
  vi.useFakeTimers();
  // One face is refused and the other three never settle, so only the time limit can end the wait.
  const load = vi.fn((face: string, _sample: string) =>
    face.startsWith("400") ? Promise.reject(new Error("offline")) : new Promise(() => {}),
  );
  vi.stubGlobal("document", { fonts: { load } });
  const started = vi.fn();
  const start = loadFonts("Größe").then(started);
  // At 399 ms the limit of 400 is still pending; the next millisecond fires it.
  await vi.advanceTimersByTimeAsync(399);
  expect(started).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await start;
  expect(new Set(load.mock.calls.map(([, sample]) => sample))).toEqual(new Set(["Größe"]));
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("what isn't given leaves no trace in the markup, and what is 0 or empty does", () => {
  expect(cssVars({ "--a": 0, "--b": undefined, "--c": null, "--d": "" }, { color: "red" })).toEqual({
    "--a": 0,
    "--d": "",
    color: "red",
  });
  // Only undefined counts as not passed: b takes its default 2, while a keeps 0 and c keeps null.
  const props: { a?: number; b?: number; c?: number | null } = { a: 0, b: undefined, c: null };
  expect(mergeDefaults(props, { a: 1, b: 2, c: 3 })).toEqual({ a: 0, b: 2, c: null });
  expect(cssUrl('a"b.jpg')).toBe('url("a%22b.jpg")');
});

/*
 * Pins the cover generator and its style variables to exact values, because a cover isn't stored
 * and is worked out again from its title. The tests follow the same path as a cover: title to art,
 * art to custom properties, and title to the widths that decide its type size. A changed number
 * here means that covers readers already know would look different.
 */
import { expect, test } from "vitest";
import { BOOK_CARD_COLORS, bookCardColors, companionColor, makeCoverArt } from "./coverArt.ts";
import { coverArtVars, coverTitleVars } from "./coverArtVars.ts";

// Each value hangs on the order of the random draws, so one more draw in the middle shifts all
// that follow. The second spot, #6f9285, is computed from #4a6b52 and isn't the partner listed in
// the palette.
test("a title gives the same art on every run", () => {
  expect(makeCoverArt("Die Verwandlung")).toEqual({
    script: "latin",
    blobs:
      "radial-gradient(59% 54% at 61% 68%, #4a6b529c 0%, #4a6b524a 34%, #4a6b5200 67%), " +
      "radial-gradient(53% 58% at 51% 76%, #6f92859c 0%, #6f92854a 34%, #6f928500 70%)",
    rotate: 217,
    saturate: 1.01,
    blur: 18,
    grain: 0.34,
    ghostSize: 62,
    ghostLatin: true,
    initial: "D",
  });
});

// The script is judged by the whole title but `ghostLatin` by the initial, hence a Latin D on a
// cjk cover. 𠮷 is two UTF-16 units and must not be cut in half.
test.each([
  ["", { initial: "?", ghostLatin: true, script: "latin" }],
  ["  Война и мир", { initial: "В", ghostLatin: false, script: "cyrillic" }],
  ["Der Traum 红楼", { initial: "D", ghostLatin: true, script: "cjk" }],
  ["𠮷野家", { initial: "𠮷", script: "cjk" }],
])("the art of %j", (title, part) => {
  expect(makeCoverArt(title)).toMatchObject(part);
});

test("only a colour gets into the style", () => {
  const plain = makeCoverArt("Emma");
  expect(makeCoverArt("Emma", { color: "red;}" })).toEqual(plain);
  expect(makeCoverArt("Emma", { color: "#A1B2C3" }).blobs).toContain("#A1B2C39c 0%");
});

// Grey has no hue, so it gets 22 degrees and the least saturation, 0.1. The pale green would reach
// a lightness of 0.997 and is capped at 0.8. In #c04060 the hue starts at -15 degrees and wraps
// round to 7.
test.each([
  ["#808080", "#afa49d"],
  ["#c0f0c0", "#b4e4c6"],
  ["#c04060", "#c88c84"],
  ["#4060c0", "#8c84c8"],
])("the companion of %s is %s", (color, companion) => {
  expect(companionColor(color)).toBe(companion);
});

test.each([
  ["latin", 30, "12px", "0.12px"],
  ["latin", 62, "21px", "0.21px"],
  ["cyrillic", 62, "21px", "0px"],
  ["cjk", 62, "19px", "2.66px"],
] as const)("the title of a %s cover with an initial of %i px", (script, ghostSize, size, tracking) => {
  // `ghostLatin` stays true from "Emma" whatever the script, so the initial is scaled by 1.18 in
  // each row: 62 gives 73.16 and 30 gives 35.4.
  const vars = coverArtVars({ ...makeCoverArt("Emma"), script, ghostSize });
  expect([vars["--gca-ct-size"], vars["--gca-ct-track"]]).toEqual([size, tracking]);
  expect(vars["--gca-ghost-size"]).toBe(ghostSize === 62 ? "73.16px" : "35.4px");
});

// "Verwandlung" adds up to 5.66 em. Kanji and kana separate words, so 戦争と平和 leaves only empty ones
// and falls to the minimum of 1. "Kubernetes" is 4.86 × 1.15, and three Hangul syllables are 3 ×
// 1.14.
test.each([
  ["Die Verwandlung", 5.66, undefined, undefined],
  ["戦争と平和", 1, undefined, undefined],
  ["入門Kubernetes実践", 5.59, "0px", undefined],
  ["한국어 문법", 3.42, undefined, "keep-all"],
])("%s fits by its longest word, which isn't torn apart", (title, ems, tracking, wordBreak) => {
  const vars = coverTitleVars(title);
  expect([vars["--gca-ct-word"], vars["--gca-ct-track"], vars["--gca-ct-break"]]).toEqual([ems, tracking, wordBreak]);
});

// The hash of "Max Havelaar" overflows to a negative number, which must still lead to a valid
// index.
test("each title has two colours, whatever its letters add up to", () => {
  const titles = ["", "Emma", "Max Havelaar"];
  expect(titles.map((title) => BOOK_CARD_COLORS.indexOf(bookCardColors(title)))).toEqual([0, 4, 6]);
});

test("a cover is painted from all that its art says", () => {
  const serif = "'Cormorant Garamond', 'EB Garamond', Georgia, serif";
  const art = makeCoverArt("Die Verwandlung");
  expect(coverArtVars(art)).toEqual({
    "--gca-blobs": art.blobs,
    "--gca-rotate": "217deg",
    "--gca-saturate": 1.01,
    "--gca-blur": "18px",
    "--gca-grain": 0.34,
    "--gca-ghost-family": "'Pinyon Script', 'Cormorant Garamond', Georgia, cursive",
    "--gca-ghost-style": "normal",
    "--gca-ghost-weight": 400,
    "--gca-ghost-size": "73.16px",
    "--gca-ct-family": serif,
    "--gca-ct-style": "normal",
    "--gca-ct-weight": 600,
    "--gca-ct-lh": 1.16,
    "--gca-ct-size": "21px",
    "--gca-ct-track": "0.21px",
  });
});

// Without the script face the scale is 1, so the initial stays at 62px.
test("an initial that the script face lacks is set in the face of its title", () => {
  const vars = coverArtVars(makeCoverArt("Война и мир"));
  expect([vars["--gca-ghost-family"], vars["--gca-ghost-size"]]).toEqual([vars["--gca-ct-family"], "62px"]);
  expect([vars["--gca-ct-family"], vars["--gca-ct-style"]]).toEqual([expect.stringMatching(/^'Cormorant/), "italic"]);
});

/*
 * Runs `fontLoader` on made-up faces that note their names when loaded, to see which files a text
 * asks for.
 */
import { expect, test } from "vitest";
import { fontLoader } from "./fontLoader.ts";

const loaded: string[] = [];

const file = (name: string, family: string, unicodeRange: string, { weight = "400", style = "normal" } = {}) => ({
  family,
  unicodeRange,
  weight,
  style,
  load: async () => loaded.push(name),
});

const fonts = [
  file("Latin", '"Book Latin"', "U+0-FF, U+2019"),
  file("Latin italic", '"Book Latin"', "U+0-FF", { style: "italic" }),
  file("Latin bold", '"Book Latin"', "U+0-FF", { weight: "600" }),
  file("Chinese", "Book SC", "U+4E00-9FFF", { weight: "200 900" }),
  file("Japanese, rare", "Book JP", "U+4E02, U+20000-20001", { weight: "200 900" }),
  file("Japanese", "Book JP", "U+3042-3093, U+4E00", { weight: "200 900" }),
  file("Elsewhere", "Other", "U+0-10FFFF"),
] as unknown as FontFaceSet;

test("each character is loaded in the first family that has it, once", async () => {
  const load = fontLoader(fonts, '"Book Latin", "Book JP", "Book SC", serif');
  const filesFor = async (...texts: string[]) => {
    // Emptied for each call, so that the result names only what this call loaded.
    loaded.length = 0;
    const hasNew = await load(texts);
    return [hasNew, ...loaded];
  };
  // U+4E00 is in both a Japanese and a Chinese file; the order of the font stack decides, not that
  // of the faces.
  expect(await filesFor("It’s", "一")).toEqual([true, "Latin", "Japanese"]);
  // Only the blank is new. Characters are remembered, not files, so its file is asked for again.
  expect(await filesFor("It’s 一")).toEqual([true, "Latin"]);
  expect(await filesFor("It’s 一")).toEqual([false]);
  expect(await filesFor("𠀁丁")).toEqual([true, "Japanese, rare", "Chinese"]);
  // Only a family outside the stack has this character: nothing is loaded, yet it counts as new.
  expect(await filesFor("ก")).toEqual([true]);
});

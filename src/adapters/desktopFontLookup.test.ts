/*
 * Checks the font list against the style sheets that define its families, and checks the order in
 * which fonts stand in for one another. The sheets are read from disk with their imports put in
 * place, so a family that is listed but not declared shows up by name.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { expect, test } from "vitest";
import { desktopFontLookup } from "./desktopFontLookup.ts";

const { findFont, fontsForSubsets, composeFontStack, defaultFontId } = desktopFontLookup;

/** Reads a style sheet with those that it imports. */
function styleSheet(path: string): string {
  // Resolves each import from the sheet that names it, so both relative paths and packages are
  // found at any depth.
  const { resolve } = createRequire(path);
  return readFileSync(path, "utf8").replace(/@import "(.+?)";/g, (_import, file: string) => styleSheet(resolve(file)));
}

test("each script has its fonts, whose files are all there, and the others stand in for what one lacks", () => {
  const offered = (...subsets: string[]) => fontsForSubsets(subsets).map(({ id }) => id);
  expect([offered("japanese"), offered("greek"), offered("chinese-traditional", "korean")]).toEqual([
    ["noto-serif-jp"],
    ["eb-garamond", "lxgw-wenkai-tc"],
    ["lxgw-wenkai-tc", "noto-serif-kr"],
  ]);
  const styles = styleSheet(join(import.meta.dirname, "../../design-system/styles/fonts.css"));
  // The quotes are put back, because the font list keeps its family names quoted.
  const families = new Set(Array.from(styles.matchAll(/font-family:\s*["'](.+?)["']/g), ([, family]) => `"${family}"`));
  // Each font in the list has latin among its subsets, so this yields all of them; one without it
  // would escape the check below.
  const all = fontsForSubsets(["latin"]);
  const named = all.flatMap(({ primaryFamily, marksFamily = primaryFamily }) => [primaryFamily, marksFamily]);
  expect(named.filter((family) => !families.has(family))).toEqual([]);
  expect(findFont("noto-serif-sc")?.marksFamily).toBeDefined();

  const asian = fontsForSubsets(["chinese-traditional", "chinese-simplified", "japanese", "korean"]);
  const standIns = [...asian.map(({ primaryFamily }) => primaryFamily), "Georgia", '"Times New Roman"', "serif"];
  expect(composeFontStack(null).split(", ")).toEqual(standIns);
  expect(composeFontStack(findFont(defaultFontId)).split(", ")).toEqual(['"EB Garamond"', ...standIns]);
});

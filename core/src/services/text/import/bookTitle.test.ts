import { expect, test } from "vitest";
import { cleanBookTitle, resolveBookTitle } from "./bookTitle.ts";

test.each([
  ["a.epub", " \tIm\u200b \n Wald ", "", "Im Wald"],
  ["my_book-final.epub", "1984", "", "my book final"],
  ["Der%20Wald.txt", undefined, "", "Der Wald"],
  ["100%.tar.gz", undefined, "", "100%.tar"],
  ["_.txt", undefined, "***\n\n  Erste Zeile \nZweite", "Erste Zeile"],
  ["_.txt", undefined, "***", "Untitled"],
])("%s with the title %j", (name, title, text, expected) => {
  expect(resolveBookTitle({ name }, { title, text }, "Untitled")).toBe(expected);
});

test("a long title is cut between characters as the reader sees them", () => {
  const family = "👨‍👩‍👧";
  expect(cleanBookTitle(family.repeat(200))).toBe(family.repeat(200));
  expect(cleanBookTitle(`${family.repeat(198)} ${family.repeat(9)}`)).toBe(`${family.repeat(198)}…`);
  expect(cleanBookTitle(`Z${"\u0301\u0323".repeat(1_000_000)}`).length).toBeLessThan(5000);
});

import { expect, test } from "vitest";
import { romanNumeral, truncateText, withCapitalLead } from "./shareCardText.ts";

test.each([
  [-1, "I"],
  [4, "IV"],
  [14, "XIV"],
  [90, "XC"],
  [1999, "MCMXCIX"],
  [5000, "MMMCMXCIX"],
])("page %i is issue %s", (page, numeral) => {
  expect(romanNumeral(page)).toBe(numeral);
});

test("texts that are too long for the card end early, and a quotation begins like a chapter", () => {
  expect([truncateText("ab cd", 3), truncateText("ab cd", 5), truncateText("😀😀", 1), truncateText(null, 3)]).toEqual([
    "ab…",
    "ab cd",
    "😀…",
    "",
  ]);
  expect(["école du soir", "«oui»", "3 Uhr"].map(withCapitalLead)).toEqual(["ÉCOLE du soir", "«oui»", "3 Uhr"]);
});

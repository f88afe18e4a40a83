/*
 * Checks that separators of many kinds are ignored, a small x is accepted, and wrong check digits,
 * lengths or places of the X give null.
 */
import { expect, test } from "vitest";
import { parseIsbn } from "./parseIsbn.ts";

test.each([
  ["978-3-16-148410-0", { isbn10: null, isbn13: "9783161484100" }],
  ["978\u20113\u201316\u2010148410\u20140", { isbn10: null, isbn13: "9783161484100" }],
  ["978 3 16 148410 1", null],
  ["0-8044-2957-x", { isbn10: "080442957X", isbn13: null }],
  ["0804429571", null],
  ["080442957", null],
  ["X804429570", null],
  ["", null],
])('"%s"', (text, isbn) => {
  expect(parseIsbn(text)).toEqual(isbn);
});

import { expect, test } from "vitest";
import { charDiff } from "./charDiff.ts";

const MARKS = { same: "", sub: "~", extra: "+", miss: "-" };

test.each([
  ["hund", "Hund", "Hund", 0],
  ["Hund", "Hnd", "H-und", 1],
  ["Hund", "Hundt", "Hund+t", 1],
  ["Häuser", "Hauser", "H~auser", 1],
  ["da", "", "-d-a", 2],
])("%s, written as %j, is %s", (word, written, marked, distance) => {
  const diff = charDiff(word, written);
  expect(diff.chars.map(({ ch, op }) => MARKS[op] + ch).join("")).toBe(marked);
  expect(diff.distance).toBe(distance);
});

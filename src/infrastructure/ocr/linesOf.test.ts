import { expect, test } from "vitest";
import { linesOf } from "./linesOf.ts";

/** Boxes are drawn with their texts: a line of the page is a string, and a letter is 100 pixels wide. */
function read(page: readonly string[]): string[] {
  const names = new Map(
    page.flatMap((line, row) =>
      [...line.matchAll(/\S+/g)].map(({ 0: name, index }) => {
        const box = { x: index * 100, y: row * 50 + (index % 3), width: name.length * 100, height: 40 };
        return [box, name] as const;
      }),
    ),
  );
  // The model finds them in no order of ours.
  return linesOf([...names.keys()].reverse()).map((line) =>
    line
      .toSorted((a, b) => a.x - b.x)
      .map((box) => names.get(box))
      .join(" "),
  );
}

const rows = (line: string) => Array.from({ length: 5 }, (_, row) => line.replaceAll("#", `${row}`));

test.each([
  ["two columns", rows("left# right#"), [...rows("left#"), ...rows("right#")]],
  [
    "columns below a title",
    ["a-long-title", ...rows("left# right#"), "    12"],
    ["a-long-title", ...rows("left#"), ...rows("right#"), "12"],
  ],
  ["three columns", rows("one# two# three#"), [...rows("one#"), ...rows("two#"), ...rows("three#")]],
  ["a list with numbers", rows("chapter-number-# 1#"), rows("chapter-number-# 1#")],
  [
    "a list of words",
    [
      "Fahrrad     bicycle",
      "Straßenbahn tramway-car",
      "Butter      butter",
      "Laterne     lantern",
      "Mantel      overcoat",
      "Fenster     window",
    ],
    [
      "Fahrrad bicycle",
      "Straßenbahn tramway-car",
      "Butter butter",
      "Laterne lantern",
      "Mantel overcoat",
      "Fenster window",
    ],
  ],
  [
    "a line with a wide gap",
    ["a-whole-line", "left right", "a-whole-line"],
    ["a-whole-line", "left right", "a-whole-line"],
  ],
])("%s", (_what, page, lines) => {
  expect(read(page)).toEqual(lines);
});

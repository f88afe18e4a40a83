import { expect, test } from "vitest";
import { stripGutenbergBoilerplate } from "./gutenbergText.ts";

const START = "*** START OF THE PROJECT GUTENBERG EBOOK EMMA ***";
const END = "*** END OF THE PROJECT GUTENBERG EBOOK EMMA ***";

test.each([
  ["older marks", `Licence\n***${START.slice(4).replace("THE", "THIS")}\n\nEmma\n\n${END}`, "Emma"],
  ["who made the file", `${START}\n\nE-text prepared by Ann\nand Ben\n\nEmma\n\n${END}`, "Emma"],
  ["who made it from what", `${START}\nTranscribed from the 1896 edition\nby Ann\n\nEmma\n${END}`, "Emma"],
  ["no end", `${START}\n\nEmma`, `${START}\n\nEmma`],
  ["an end that is named before the beginning", `${END}\n${START}\n\nEmma`, `${END}\n${START}\n\nEmma`],
])("the licence goes from a text with %s, and nothing else", (_what, text, work) => {
  expect(stripGutenbergBoilerplate(text)).toBe(work);
});

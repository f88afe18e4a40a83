import { expect, test } from "vitest";
import { keepsLineBreaks } from "./keepsLineBreaks.ts";

const PROSE =
  "It was late when the ferry came in, and nobody stood on the quay but an old man with a lamp, who had waited there " +
  "since the afternoon and now looked at each face that passed him as though he had to learn it by heart for somebody.";
const VERSE =
  "Shall I compare thee to a summer's day?\nThou art more lovely and more temperate:\n" +
  "Rough winds do shake the darling buds of May,\nAnd summer's lease hath all too short a date.";
const CHINESE = "他走到河边的时候天已经黑了，对岸的灯一盏一盏地亮起来，像是有人在等他回家。".repeat(3);

const wrapped = (text: string) => text.replace(/(.{1,70})(?:\s|$)/g, "$1\n").trimEnd();

test.each([
  ["wrapped prose", [PROSE, PROSE, PROSE].map(wrapped).join("\n\n"), false],
  ["wrapped prose with a poem in it", [wrapped(PROSE), VERSE, wrapped(PROSE), wrapped(PROSE)].join("\n\n"), false],
  ["wrapped Chinese", CHINESE.replace(/.{35}/g, "$&\n"), false],
  ["verse", VERSE, true],
  ["prose with a poem in it", [PROSE, VERSE, PROSE].join("\n\n"), true],
  [
    "paragraphs without blank lines between them",
    [PROSE, "“Who?”", PROSE.slice(50), "“Nobody.”", PROSE].join("\n"),
    true,
  ],
  ["the same in Chinese", [CHINESE, "“谁？”", CHINESE.slice(30), "“没有人。”", CHINESE].join("\n"), true],
])("the line ends of %s", (_name, text, isKept) => {
  expect(keepsLineBreaks(text)).toBe(isKept);
});

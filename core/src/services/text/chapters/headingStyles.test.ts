import { expect, test } from "vitest";
import { detectToc } from "./detectToc.ts";

const SENTENCES = [
  "The ferry came in late, and nobody stood on the quay but an old man with a lamp.",
  "He had waited there since the afternoon.",
  "“Who are you looking for?” asked the captain, when he had tied up his boat and seen to the ropes.",
  "Nobody answered.",
  "In 1912 the harbour had been full of ships, and chapter and verse were read on each of them.",
  "“My brother!”",
  "Then the rain began, first on the water and on the roofs behind it, and soon upon the lamp.",
];
/** Of one to five sentences. */
const paragraphsOf = (chapter: number) =>
  Array.from({ length: 14 }, (_, at) =>
    Array.from({ length: 1 + ((at + chapter) % 5) }, (_, next) => SENTENCES[(at * 3 + next + chapter) % 7]).join(" "),
  );
const wrapped = (paragraph: string, width: number) =>
  paragraph.replace(new RegExp(`(.{1,${width}})(?: |$)`, "g"), "$1\n").trimEnd();

const TITLES = ["The Road", "A Visit to the Hill", "Of Ships", "Winter", "The Lamp Goes Out", "Home"];
const ROMAN = ["I", "II", "III", "IV", "V", "VI"];

/** How the text is written below a heading. */
const SETTINGS: ((heading: string, paragraphs: readonly string[]) => string)[] = [
  (heading, paragraphs) => `\n\n\n${heading}\n\n\n${paragraphs.map((it) => wrapped(it, 70)).join("\n\n")}`,
  (heading, paragraphs) => `\n\n\n${heading}\n\n${paragraphs.join("\n\n")}`,
  (heading, paragraphs) => `\n\n${heading}\n\n${paragraphs.map((it) => `    ${wrapped(it, 66)}`).join("\n")}`,
  (heading, paragraphs) => `\n\n${heading}\n\n${paragraphs.join("\n")}`,
];
const TITLE_PAGE = "THE HARBOUR\n\nA Novel\n\nby Anna Fox\n\nLondon, 1912\n";
/** What stands before the first chapter. */
const FRONTS: ((chapters: readonly string[]) => string)[] = [
  () => "",
  (chapters) => `THE HARBOUR\n\n\nCONTENTS\n\n${chapters.join("\n")}\n`,
  (chapters) => `Contents\n\n${chapters.map((it, at) => `${it} ........ ${at * 17 + 3}`).join("\n")}\n`,
];

test.each<[string, (at: number) => string]>([
  ["a word and a number", (at) => `Chapter ${at + 1}`],
  ["capitals and a Roman number", (at) => `CHAPTER ${ROMAN[at]}.`],
  ["a number in words", (at) => `Chapter ${["One", "Two", "Three", "Four", "Five", "Six"][at]}`],
  ["a number and a title", (at) => `Chapter ${at + 1}. ${TITLES[at]}`],
  ["a title below its number", (at) => `CHAPTER ${ROMAN[at]}\n\n${TITLES[at]}`],
  ["a Roman number", (at) => `${ROMAN[at]}`],
  ["a Roman number and a title", (at) => `${ROMAN[at]}. ${TITLES[at]}`],
  ["a number", (at) => `${at + 1}`],
  ["a number between dashes", (at) => `- ${at + 1} -`],
  ["a title", (at) => `${TITLES[at]}`],
  ["a title in capitals", (at) => `${TITLES[at]?.toUpperCase()}`],
])("chapters headed by %s are found however the book is set", (style, heading) => {
  const headings = TITLES.map((_, at) => heading(at));
  const chapters = headings.map((it) => it.replace("\n\n", " "));
  const fronts = style.startsWith("a title") ? FRONTS : [...FRONTS, () => TITLE_PAGE];
  for (const front of fronts) {
    for (const write of SETTINGS) {
      const text = front(chapters) + headings.map((it, at) => write(it, paragraphsOf(at))).join("");
      const found = detectToc(text, "eng");
      expect(found.map(({ title, level }) => [title, level])).toEqual(chapters.map((title) => [title, 1]));
      const places = found.map(({ charOffset = 0 }) => text.slice(charOffset).split("\n")[0]);
      expect(places).toEqual(headings.map((it) => it.split("\n")[0]));
    }
  }
});

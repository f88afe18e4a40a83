import { expect, test } from "vitest";
import { enrichText } from "../enrichment/enrichText.ts";
import { buildClassifiedParagraphsFromSentences } from "../paragraphs/classifiedParagraphs.ts";
import { headingShare, setHeadingPlaces } from "./headingPlaces.ts";
import type { ManualChapter } from "./tocResolution.ts";

const CONTENTS = "I. The Road\nII. The River\nIII. The Sea\n\n";
const CHAPTERS = ["I.\n\nThe Road", "II.\n\nThe River", "III.\n\nThe Sea"];
const BOOK = CONTENTS + CHAPTERS.map((heading) => `${heading}\n\nThey walked on.\n\n`).join("");

function shareOf(line: string, from = CONTENTS.length): number | undefined {
  const start = BOOK.indexOf(line, from);
  return headingShare(start, start + line.length);
}

function open(chapters: readonly string[], manual: readonly ManualChapter[] = []): void {
  const stored = chapters.map((heading) => ({
    title: heading.replace("\n\n", " "),
    sentenceIndex: 0,
    level: 0,
    charOffset: BOOK.indexOf(heading, CONTENTS.length),
  }));
  setHeadingPlaces(BOOK, { stored, manual });
}

test("a chapter's number and the title below it are headings, and the lines of the printed contents none", () => {
  open(CHAPTERS);
  expect(["II.", "The River", "They walked on."].map((line) => shareOf(line))).toEqual([1, 1, 0]);
  expect(shareOf("II. The River", 0)).toBe(0);
});

test("a title is a heading below the number that the file's table of contents leaves out, or counts in another way", () => {
  const text = ["The Road", "The River", "The Sea"]
    .map((title, at) => `Chapter ${at + 1}\n\n${title}\n\nThey walked on.\n\n`)
    .join("");
  const stored = ["1. The Road", "The River", "III. The Sea"].map((title, at) => ({
    title,
    level: 1,
    charOffset: text.indexOf(`Chapter ${at + 1}`),
  }));
  setHeadingPlaces(text, { stored, manual: [] });
  const share = (line: string) => headingShare(text.indexOf(line), text.indexOf(line) + line.length);
  expect(["Chapter 1", "The Road", "The River", "The Sea", "They walked on."].map(share)).toEqual([1, 1, 1, 1, 0]);
});

test("the title of a section is a heading behind a number that the file's table of contents leaves out", () => {
  const titles = ["What is it called, and why?", "Programs that are needed.", "The sea"];
  const text = titles.map((title, at) => `A.${at + 1}.3 ${title}\n\nThey walked on.\n\n`).join("");
  const stored = titles.map((title, at) => ({ title, level: 1, charOffset: text.indexOf(`A.${at + 1}.3`) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const isHeading = (line: string) => (headingShare(text.indexOf(line), text.indexOf(line) + line.length) ?? 0) > 0.9;
  expect(titles.filter((title) => isHeading(title))).toEqual(titles);
  expect(isHeading("They walked on.")).toBe(false);
});

test("a chapter that the reader has added between two others has a heading too", () => {
  const rawStart = BOOK.indexOf("They walked on.");
  open(CHAPTERS, [{ rawStart, title: "They walked on", level: 1, hidden: false, kind: "manual" }]);
  expect(["I.", "They walked on", "II.", "III."].map((line) => shareOf(line))).toEqual([1, 1, 1, 1]);
});

test("nothing is known of a book with fewer chapters", () => {
  open(CHAPTERS.slice(0, 2));
  expect(shareOf("The River")).toBeUndefined();
});

test("a paragraph that begins with the title of its chapter is text", () => {
  const titles = ["He left", "She stayed", "It rained"];
  const text = titles.map((title) => `${title} for days on end, and nobody in the village knew why.\n\n`).join("");
  const stored = titles.map((title) => ({ title, level: 1, charOffset: text.indexOf(title) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored: [], manual: [] })].flat());
  expect(paragraphs.map(({ type }) => type)).toEqual(["normal", "normal", "normal"]);
});

test("sections below those that the file lists are headings, but not in its printed contents", () => {
  const titles = ["1 Files", "2 Users", "3 Rights"];
  const section = "1.1.2.1 Names of files\n\n";
  const text = `Contents\n\n${section}${titles.map((title) => `${title}\n\n${section}127.0.0.1 localhost\n\n`).join("")}`;
  const stored = titles.map((title) => ({ title, level: 1, charOffset: text.indexOf(title) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored, manual: [] })].flat());
  const below = ["heading", "heading", "normal"];
  expect(paragraphs.slice(1).map(({ type }) => type)).toEqual(["normal", ...below, ...below, ...below]);
});

test("a heading may end with a full stop and the number of a note", () => {
  const titles = ["CHAPITRE PREMIER[1].", "CHAPITRE II.", "CHAPITRE III."];
  const text = titles.map((title) => `${title}\n\n${"Il partit. ".repeat(20)}\n\n`).join("");
  const stored = titles.map((title) => ({ title, level: 1, charOffset: text.indexOf(title) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored, manual: [] })].flat());
  expect(paragraphs.map(({ type }) => type)).toEqual(["heading", "normal", "heading", "normal", "heading", "normal"]);
  const unplaced = { stored: [...stored, { title: "Notes", level: 1 }], manual: [] };
  setHeadingPlaces(text, unplaced);
  expect(headingShare(0, 10)).toBeUndefined();
});

test("a title that the file lists in other words is a heading", () => {
  const titles = ["On the road", "By the river", "At sea"];
  const text = titles.map((title) => `${title}\n\n${"They walked on. ".repeat(20)}\n\n`).join("");
  const stored = titles.map((title, at) => ({ title: `Part ${at + 1}`, level: 1, charOffset: text.indexOf(title) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored, manual: [] })].flat());
  expect(paragraphs.map(({ type }) => type)).toEqual(["heading", "normal", "heading", "normal", "heading", "normal"]);
});

test("a chapter that is named by its first words has no heading", () => {
  const chapters = ["They came…", "Home", "They saw…", "They went…"];
  const text = chapters.map((title) => `${title.replace("…", " !")}\n\n${"It rained. ".repeat(9)}\n\n`).join("");
  const stored = chapters.map((title) => ({ title, level: 1, charOffset: text.indexOf(title.replace("…", "")) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const sentences = [...enrichText(text, { stored, manual: [] })].flat();
  expect(sentences.filter(({ isChapterHeading }) => isChapterHeading)).toHaveLength(3);
  const later = buildClassifiedParagraphsFromSentences(sentences).slice(1);
  expect(later.map(({ type }) => type)).toEqual(["normal", "heading", ...Array(5).fill("normal")]);
});

test("in a book whose chapters aren't known, a long line that only begins like one is text", () => {
  setHeadingPlaces("", { stored: [], manual: [] });
  const long = "Chapter 7 was the one that he had always liked best of all those in that long old book";
  const text = ["He left.", "Chapter 7", "Chapter 8 was short.", long].join("\n\n");
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored: [], manual: [] })].flat());
  expect(paragraphs.map(({ type }) => type)).toEqual(["normal", "heading", "normal", "normal"]);
});

test("a title is a heading in capitals, with more behind it, and when it ends with an ellipsis of its own", () => {
  const headings = ["ON THE ROAD (1912)", "And then…", "AT SEA (1913)"];
  const text = headings.map((heading) => `${heading}\n\n${"They walked on. ".repeat(20)}\n\n`).join("");
  const titles = ["On the road", "And then…", "At sea"];
  const stored = titles.map((title, at) => ({ title, level: 1, charOffset: text.indexOf(headings[at] as string) }));
  setHeadingPlaces(text, { stored, manual: [] });
  const shares = headings.map((heading) => headingShare(text.indexOf(heading), text.indexOf(heading) + heading.length));
  expect(shares.map((share) => (share ?? 0) > 0.4)).toEqual([true, true, true]);
});

import { expect, test } from "vitest";
import {
  buildClassifiedParagraphsFromSentences,
  type ParagraphType,
} from "#core/text/paragraphs/classifiedParagraphs.ts";
import { isWordToken, splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";

test.each<[paragraphIdx: number, text: string, type: ParagraphType]>([
  [0, "A Study in Grey", "heading"],
  [0, "A Study in Grey.", "normal"],
  [0, "灰色？", "heading"],
  [3, "A Study in Grey", "normal"],
  [3, "Chapter Twelve: The Storm", "heading"],
  [3, "PART IV", "heading"],
  [3, "Section 3.2", "heading"],
  [3, `Appendix ${"i".repeat(52)}`, "normal"],
])("paragraph %i, %j, is drawn as %s", (paragraphIdx, displayText, type) => {
  expect(
    buildClassifiedParagraphsFromSentences([{ paragraphIdx, displayText, isChapterHeading: false }]),
  ).toMatchObject([{ type }]);
});

test.each<[text: string, beginsChapter: boolean, type: ParagraphType]>([
  ["Kapitel 2\nDie Striche", false, "heading"],
  ["Глава 1. Почта", false, "heading"],
  ["第一章 雨", false, "heading"],
  ["Kapitel 2 las er zweimal.", false, "normal"],
  ["II.", true, "heading"],
  ["Der Besuch", true, "heading"],
  ['"Herein!"', true, "normal"],
  ["Er kam.", true, "normal"],
])("%j, where a chapter begins: %s, is drawn as %s", (displayText, isChapterHeading, type) => {
  expect(buildClassifiedParagraphsFromSentences([{ paragraphIdx: 3, displayText, isChapterHeading }])).toMatchObject([
    { type },
  ]);
});

test("sentences become paragraphs; a blank one is left out but counts in the offsets", () => {
  const texts = ["Chapter 1", "Es war ", "einmal.", "   ", "Ende."];
  const sentences = [4, 5, 5, 6, 7].map((paragraphIdx, at) => ({
    paragraphIdx,
    displayText: texts[at] ?? "",
    isChapterHeading: false,
  }));
  const common = { prevIsHeading: false, type: "normal" };
  expect(buildClassifiedParagraphsFromSentences(sentences, 1, 0)).toEqual([
    { ...common, type: "heading", display: "Chapter 1", pageDisplayStart: 0, paragraphIdx: 4 },
    { type: "pos-loading", prevIsHeading: true, display: "Es war einmal.", pageDisplayStart: 9, paragraphIdx: 5 },
    { ...common, display: "Ende.", pageDisplayStart: 26, paragraphIdx: 7 },
  ]);
});

test.each([
  ["don't say l'homme", ["don't", "say", "l'homme"]],
  ["'tis the dogs' rock-and-roll", ["tis", "the", "dogs", "rock", "and", "roll"]],
  ["A4, naïve2 and naïve", ["and", "naïve"]],
  ["漢字かなカタカナ", ["漢", "字", "かな", "カタカナ"]],
])("the words of %j", (text, words) => {
  const tokens = splitWordTokens(text);
  expect(tokens.join("")).toBe(text);
  expect(tokens.filter(isWordToken)).toEqual(words);
});

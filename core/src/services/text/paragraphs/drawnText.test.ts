import { expect, test } from "vitest";
import { setHeadingPlaces } from "../chapters/headingPlaces.ts";
import { enrichText } from "../enrichment/enrichText.ts";
import { withoutFillers } from "../sentences/authorsMarks.ts";
import { buildClassifiedParagraphsFromSentences } from "./classifiedParagraphs.ts";
import { drawnTexts, setTypedDashes } from "./drawnText.ts";
import { isCjkLanguage } from "./wordTokens.ts";

test.each([
  [
    "its first line is indented by the page itself",
    "　　春眠不觉晓，\n　　处处闻啼鸟。",
    "春眠不觉晓，\n　　处处闻啼鸟。",
  ],
  [
    "the lines of a program stand in as they did",
    "\u00A0\u00A0if\n\u00A0\u00A0\u00A0left",
    "\u00A0\u00A0if\n\u00A0\u00A0\u00A0left",
  ],
  ["no line ends before a mark that has a blank", "« Oui ! » dit-il .", "«\u00A0Oui\u00A0!\u00A0» dit-il\u00A0."],
])("a paragraph as it is drawn: %s", (_what, text, drawn) => {
  const sentences = [...enrichText(text, { stored: [], manual: [] })].flat();
  const texts = drawnTexts(sentences);
  expect(withoutFillers(texts.join(""))).toBe(drawn);
  expect(texts.map(({ length }) => length)).toEqual(sentences.map(({ displayText }) => displayText.length));
});

test.each([
  ["“Ah!--that,” he said -- and went--\n\n--Who?", "“Ah!—that,” he said — and went—|—Who?"],
  ['"I can\'t, because"--looking down. "Why?"--he sat.', '"I can\'t, because"—looking down. "Why?"—he sat.'],
  ["He left--home.\n\n-----\n\nOh--well.\n\nSee --help.", "He left—home.|-----|Oh—well.|See --help."],
  ["Type ls -- x or ls --all.\n\nIt lists -- that is all.", "Type ls -- x or ls --all.|It lists -- that is all."],
])("two hyphens are the dash that they stand for, and stay as they are beside commands: %j", (text, drawn) => {
  setTypedDashes(text);
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored: [], manual: [] })].flat());
  expect(paragraphs.map((paragraph) => withoutFillers(paragraph.drawn)).join("|")).toBe(drawn);
});

test("a heading is drawn without what it tells its typesetter, and the text below it has an initial", () => {
  const text = "前書き。\n\n［＃５字下げ］一［＃「一」は中見出し］\n\n私は行った。\n\n彼も行った。";
  const own = { title: "一", level: 1, rawStart: text.indexOf("［"), hidden: false, kind: "manual" as const };
  const paragraphs = buildClassifiedParagraphsFromSentences(
    [...enrichText(text, { stored: [], manual: [own] })].flat(),
  );
  expect(paragraphs.map(({ type, drawn, prevIsHeading }) => [type, withoutFillers(drawn), prevIsHeading])).toEqual([
    ["normal", "前書き。", false],
    ["heading", "一", false],
    ["normal", "私は行った。", true],
    ["normal", "彼も行った。", false],
  ]);
});

test("without a table of contents, a heading is known by how it begins", () => {
  const text = ["Er kam spät nach Hause, und es regnete noch immer.", "Drittes Kapitel", "Er ging.", "EPILOGUE"].join(
    "\n\n",
  );
  setHeadingPlaces(text, { stored: [], manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored: [], manual: [] })].flat());
  expect(paragraphs.map(({ type }) => type)).toEqual(["normal", "heading", "normal", "heading"]);
});

test.each([
  ["a short line is the title of the book", "Der Wald", "heading"],
  ["a sentence isn't", "Es regnete.", "normal"],
  [
    "nor is a long line without a full stop",
    "Er kam spät nach Hause, denn es regnete noch immer, und niemand sah ihn –",
    "normal",
  ],
])("what a book begins with: %s", (_what, beginning, type) => {
  const text = `${beginning}\n\nEr ging.`;
  setHeadingPlaces(text, { stored: [], manual: [] });
  const paragraphs = buildClassifiedParagraphsFromSentences([...enrichText(text, { stored: [], manual: [] })].flat());
  expect(paragraphs.map((paragraph) => paragraph.type)).toEqual([type, "normal"]);
});

test.each([
  ["its heading, which stays one", 0, 3, ["heading", "normal"]],
  ["a paragraph whose words are asked for", 1, 0, ["heading", "pos-loading"]],
  ["a paragraph whose words are known", 1, 3, ["heading", "pos-active"]],
])("a page on which somebody has the words coloured of %s", (_which, paragraph, tokens, types) => {
  const sentences = [...enrichText("Der Wald\n\nEr ging.", { stored: [], manual: [] })].flat();
  const paragraphs = buildClassifiedParagraphsFromSentences(sentences, paragraph, tokens);
  expect(paragraphs.map(({ type }) => type)).toEqual(types);
});

test("Chinese, Japanese and Korean are written without words apart", () => {
  expect(["ja", "zh", "ko", "de", undefined].map(isCjkLanguage)).toEqual([true, true, true, false, false]);
});

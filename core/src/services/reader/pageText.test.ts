import { expect, test } from "vitest";
import {
  buildClassifiedParagraphsFromSentences,
  emptiedParagraphs,
  type ParagraphType,
} from "#core/text/paragraphs/classifiedParagraphs.ts";
import { isWordToken, splitWordTokens } from "#core/text/paragraphs/wordTokens.ts";
import { sanitizeSentence } from "#core/text/sentences/sanitizeSentence.ts";

function sentenceOf(rawText: string, paragraphIdx: number, isChapterHeading = false) {
  const start = paragraphIdx * 100;
  return {
    rawText,
    ...sanitizeSentence(rawText),
    rawStart: start,
    displayStart: start,
    paragraphIdx,
    isChapterHeading,
  };
}

test.each<[paragraphIdx: number, text: string, type: ParagraphType]>([
  [0, "A Study in Grey", "heading"],
  [0, "A Study in Grey.", "normal"],
  [0, "灰色？", "heading"],
  [3, "A Study in Grey", "normal"],
  [3, "Chapter Twelve: The Storm", "heading"],
  [3, "PART IV", "heading"],
  [3, "Section 3.2", "heading"],
  [3, `Appendix ${"i".repeat(52)}`, "normal"],
])("paragraph %i, %j, is drawn as %s", (paragraphIdx, text, type) => {
  expect(buildClassifiedParagraphsFromSentences([sentenceOf(text, paragraphIdx)])).toMatchObject([{ type }]);
});

test.each<[text: string, beginsChapter: boolean, type: ParagraphType]>([
  ["Kapitel 2\nDie Striche", false, "heading"],
  ["Глава 1. Почта", false, "heading"],
  ["第一章 雨", false, "heading"],
  ["Kapitel 2 las er zweimal.", false, "normal"],
  ["Part of him wanted to run.", false, "normal"],
  ["Part the last, which tells of the end.", true, "heading"],
  ["II.", true, "heading"],
  ["Der Besuch", true, "heading"],
  ['"Herein!"', true, "normal"],
  ["Er kam.", true, "normal"],
])("%j, where a chapter begins: %s, is drawn as %s", (text, beginsChapter, type) => {
  expect(buildClassifiedParagraphsFromSentences([sentenceOf(text, 3, beginsChapter)])).toMatchObject([{ type }]);
});

test("sentences become paragraphs; a blank one is left out but counts in the offsets", () => {
  const texts = ["Chapter 1", "Es war ", "„einmal“.", "   ", "Ende."];
  const sentences = [4, 5, 5, 6, 7].map((paragraphIdx, at) => sentenceOf(texts[at] ?? "", paragraphIdx));
  const common = { prevIsHeading: false, type: "normal" };
  expect(buildClassifiedParagraphsFromSentences(sentences, 1, 0)).toEqual([
    { ...common, type: "heading", display: "Chapter 1", drawn: "Chapter 1", pageDisplayStart: 0, paragraphIdx: 4 },
    {
      type: "pos-loading",
      prevIsHeading: true,
      display: 'Es war "einmal".',
      drawn: "Es war „einmal“.",
      pageDisplayStart: 9,
      paragraphIdx: 5,
    },
    { ...common, display: "Ende.", drawn: "Ende.", pageDisplayStart: 28, paragraphIdx: 7 },
  ]);
});

test("a paragraph is empty when a correction has left no word of it", () => {
  const emptied = { ...sentenceOf("Weg.", 4), displayText: "" };
  expect(emptiedParagraphs([sentenceOf("Es war.", 3), emptied, sentenceOf("\n", 5)])).toEqual([4]);
});

test.each([
  ["a few years ago—“never mind…” - he said", "a few years ago—“never mind…__” - he said"],
  ["«\u00A0Non\u202F!\u00A0» 10\u00A0000 et\u00A0plus", "«\u00A0Non\u202F!\u00A0» 10\u00A0000 et plus"],
  ["« Oui ! » : »Komm!« . . .", "«\u00A0Oui\u00A0!\u00A0»\u00A0: »Komm!«\u00A0.\u00A0.\u00A0."],
  ["1½ m², № 5 ㎏", "1½__ m², №_ 5 ㎏_"],
  ["\u3000\u3000他说——", "__他说——"],
  ["\u00A0\u00A0 He left.", "___He left."],
  ["\u0093Ma s\u009Cur\u0085\u0094 \u0096 oui", "“Ma sœur…__” – oui"],
  ["a well-\nknown face", "a well-_known face"],
  ["cafe\u0301 ﬁn\u00ADal&mdash;☀️", "café final—☀️"],
])("%j is drawn with the author's marks, unit for unit", (rawText, drawn) => {
  const [paragraph] = buildClassifiedParagraphsFromSentences([sentenceOf(rawText, 3)]);
  expect(paragraph?.drawn.replaceAll("\u200C", "_")).toBe(drawn);
  expect(paragraph?.drawn.length).toBe(paragraph?.display.length);
});

test.each([
  ["a program", ["\u00A0\u00A0if (x)\n", "\u00A0\u00A0\u00A0y();"], "\u00A0\u00A0if (x)\n\u00A0\u00A0\u00A0y();"],
  [
    "a list, whose other lines have plain blanks",
    ["\u00A0 \u00A0* a lamp\n", "   * a boat"],
    "___* a lamp\n___* a boat",
  ],
])("the first line stands in like the others in %s", (_name, lines, drawn) => {
  const [paragraph] = buildClassifiedParagraphsFromSentences(lines.map((line) => sentenceOf(line, 3)));
  expect(paragraph?.drawn.replaceAll("\u200C", "_")).toBe(drawn);
});

test("a Japanese heading is drawn without what its file tells the typesetter", () => {
  const [heading] = buildClassifiedParagraphsFromSentences([
    sentenceOf("［＃８字下げ］一［＃「一」は中見出し］", 3, true),
  ]);
  expect(heading?.type).toBe("heading");
  expect(heading?.drawn.replaceAll("\u200C", "")).toBe("一");
  expect(heading?.drawn.length).toBe(heading?.display.length);
});

test.each([
  ["don't say l’homme", ["don't", "say", "l’homme"]],
  ["'tis the dogs' rock-and-roll", ["tis", "the", "dogs", "rock", "and", "roll"]],
  ["A4, naïve2 and naïve", ["and", "naïve"]],
  ["漢字かなカタカナ", ["漢", "字", "かな", "カタカナ"]],
  ["¿Quién? «Не может быть…» — “Ὀδυσσεύς”", ["Quién", "Не", "может", "быть", "Ὀδυσσεύς"]],
  ["„Nie“, _never_ and/or हिन्दी", ["Nie", "never", "and", "or", "हिन्दी"]],
])("the words of %j", (text, words) => {
  const tokens = splitWordTokens(text);
  expect(tokens.join("")).toBe(text);
  expect(tokens.filter(isWordToken)).toEqual(words);
});

import { expect, test } from "vitest";
import type { SentenceRecord } from "#core/text/sentences/sentences.ts";
import { vocabChapterResolver, vocabularyCsv } from "./vocabularyCsv.ts";

test("every field is quoted, and none can run as a formula", () => {
  const word = (text: string, baseForm: string | null, meaning: string, chapter: string | null = null) => ({
    entry: { word: text, baseForm, meaning },
    chapter,
  });
  const words = [
    word("ging", "gehen", 'to go, "walk"', "I"),
    word("für", null, ""),
    word("=1+1", "-n", "@x", "+"),
    word("去\n走", "a-b", "1=1"),
  ];
  expect(vocabularyCsv(words)).toBe(
    `Word,Base Form,Meaning,Chapter
"ging","gehen","to go, ""walk""","I"
"für","","",""
"'=1+1","'-n","'@x","'+"
"去\n走","a-b","1=1",""`,
  );
  expect(vocabularyCsv([])).toBe("Word,Base Form,Meaning,Chapter\n");
});

test("a word belongs to the last chapter that began before it", () => {
  const sentences = ["Vorwort. ", "Eins. ", "Es war. "].map((rawText, sentenceIdx, all) => ({
    rawText,
    displayText: rawText,
    sentenceIdx,
    rawStart: all.slice(0, sentenceIdx).join("").length,
  })) as SentenceRecord[];
  const toc = ["Eins", "Zwei"].map((title, at) => ({ title, level: 1, sentenceIndex: at + 1 }));
  const chapters = [0, 9, 18, null, 99].map((rawStart) => vocabChapterResolver({ id: "1", rawStart }, sentences, toc));
  expect(chapters).toEqual([null, "Eins", "Zwei", null, null]);
});

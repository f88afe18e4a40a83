import { expect, test } from "vitest";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { type PageProbe, paginate } from "./paginate.ts";

const PAGE_LINES = 3;
const SMALL_PRINT = "x".repeat(2000);
const LINES: Record<string, number> = {
  [SMALL_PRINT]: 1,
  Epilogue: 1,
  Preface: 0.5,
  KING: 1,
  "Ann:": 1,
  "Ann Fox.": 1,
  "Ann ran.": 1,
};

/** Each character is a line, but for these; "#" begins a chapter, "|" ends a paragraph, "~" is a blank, "_" shows nothing. */
function sentencesOf(text: string): EnrichedSentence[] {
  let paragraphIdx = 0;
  return text.split(" ").map((word) => {
    const sentence = {
      displayText: word.replaceAll(/[#|_]/g, "").replace("~", " "),
      paragraphIdx,
      isChapterHeading: word.startsWith("#"),
    };
    if (word.endsWith("|")) paragraphIdx += 1;
    return sentence as EnrichedSentence;
  });
}

const continued = new Set<EnrichedSentence | undefined>();

const probe: PageProbe = {
  async prepare() {},
  remove() {},
  charsAtOnce: 0,
  countFitting(sentences, start, isContinued) {
    if (isContinued) continued.add(sentences[start]);
    let lines = 0;
    const tooMany = sentences.slice(start).findIndex(({ displayText }) => {
      lines += LINES[displayText] ?? displayText.length;
      return lines > PAGE_LINES;
    });
    return tooMany < 0 ? sentences.length - start : tooMany;
  },
};

/** A page that was measured as going on with the paragraph before it begins with "…". */
async function pagesOf(sentences: EnrichedSentence[], portionSize: number): Promise<string[]> {
  const portions: EnrichedSentence[][] = [];
  for (let start = 0; start < sentences.length; start += portionSize) {
    portions.push(sentences.slice(start, start + portionSize));
  }
  const pages: string[] = [];
  for await (const page of paginate(portions, probe)) {
    const text = page.map(({ displayText }) => displayText || "_").join(" ");
    pages.push(continued.has(page[0]) ? `…${text}` : text);
  }
  return pages;
}

test.each([
  ["a page is filled to its last line, the last one is as short as it is", "a b c| d e", ["a b c", "d e"]],
  ["however much text that takes", `${`${SMALL_PRINT} `.repeat(3)}a`, [Array(3).fill(SMALL_PRINT).join(" "), "…a"]],
  ["a sentence stays whole", "a bb cc d", ["a bb", "…cc d"]],
  ["one taller than the page has a page of its own", "a bbbbb c", ["a", "…bbbbb", "…c"]],
  ["a chapter begins a new page", "#a b| #c| #d e", ["a b", "c", "d e"]],
  ["a heading in its midst isn't parted from its text", "a b| Epilogue| c d", ["a b", "Epilogue c d"]],
  ["nor is one below another", "a| Epilogue| Epilogue| c d", ["a", "Epilogue Epilogue c", "…d"]],
  ["nor a title that isn't listed", "a b| KING| c d", ["a b", "KING c d"]],
  ["nor a speaker's name", "a b| Ann: c d", ["a b", "Ann: c d"]],
  ["also with a full stop", "a b| Ann~Fox. c d", ["a b", "Ann Fox. c d"]],
  ["but a short sentence is parted from the next", "a b| Ann~ran. c d", ["a b Ann ran.", "…c d"]],
  ["unless there is nothing else", "aaa| Epilogue| bbb", ["aaa", "Epilogue", "bbb"]],
  ["or they are a list", `a| ${"Preface| ".repeat(6)}b c`, [`a${" Preface".repeat(4)}`, "Preface Preface b c"]],
  ["what shows nothing stays with what it follows", "_ aaaa _ _ b c c _| d", ["_ aaaa _ _", "…b c c _", "d"]],
  ["a chapter after nothing but blank lines has no empty page before it", "_ _ #a b", ["_ _ a b"]],
])("%s", async (_name, text, pages) => {
  const sentences = sentencesOf(text);
  for (const portionSize of [1, 2, sentences.length]) expect(await pagesOf(sentences, portionSize)).toEqual(pages);
});

test("a text without sentences has no pages", async () => {
  expect(await pagesOf([], 1)).toEqual([]);
});

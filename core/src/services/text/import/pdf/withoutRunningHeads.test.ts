import { expect, test } from "vitest";
import type { PdfLine } from "./pdfLine.ts";
import { withoutRunningHeads } from "./withoutRunningHeads.ts";

const BODIES = [
  ["Es war einmal ein Fuchs, der", "im Wald wohnte und nicht", "nach Hause fand."],
  ["Am Morgen kam der Dachs und", "fragte ihn, was er suche,", "doch er schwieg."],
  ["So liefen beide los, bis der", "Schnee sie aufhielt, und", "froren sehr."],
  ["Da sahen sie ein Licht. Alte", "Leute wohnten dort, denen", "das Feuer ausging."],
];

/** An empty text leaves room. */
const pageOf = (texts: readonly string[]) =>
  texts.flatMap((text, at): PdfLine[] => {
    const place = at * 14;
    return text === "" ? [] : [{ text, start: 50, end: 300, position: place, size: 12, height: place, isRow: false }];
  });
const textsOf = (pages: PdfLine[][]) => withoutRunningHeads(pages).map((lines) => lines.map(({ text }) => text));

/** What is left of the lines above or below the text of some pages. */
function shownOf(edges: readonly string[], isTop: boolean): string[] {
  const pages = edges.map((edge, page) =>
    isTop ? [edge, "", ...(BODIES[page] ?? [])] : [...(BODIES[page] ?? []), "", edge],
  );
  return textsOf(pages.map(pageOf)).flatMap((texts) => texts.filter((text) => edges.includes(text)));
}

test.each([
  ["numbers of years", ["1801 The harbour froze", "1802 A ship was lost", "1803 Peace"], true],
  ["short chapters", ["Kapitel 18", "Kapitel 19", "Kapitel 20"], true],
  ["Roman numbers above poems", ["XVIII", "XIX", "XX"], true],
  ["words that two pages begin with", ["»Ja.«", "»Ja.«", "»Wer?«", "»Ich.«", "»Gut.«"], true],
  ["first lines with the same word", ["Der Wald lag nah", "Der Fuchs lief fort", "Der Abend kam früh"], true],
  ["notes", ["3 Ebd., S. 34.", "4 Ebd., S. 35.", "5 Ebd., S. 36."], false],
  ["notes that begin like a page number", ["11 The first edition has “ship”", "12 Lost at sea", "13 See above"], false],
  ["last lines that begin alike", ["Der Wald war noch nah", "Der Wald war nun fern", "Der Wald war fort"], false],
])("%s stay", (_what, edges, isTop) => {
  expect(shownOf(edges, isTop)).toEqual(edges);
});

test.each([
  [
    "a chapter beside its sections",
    ["CHAPTER 1. SHIPS 1.1. MASTS", "CHAPTER 1. SHIPS 1.4. SAILS", "CHAPTER 2. SEA"],
    true,
  ],
  ["the words of a dictionary", ["12 harbour", "haste 13", "14 heron"], true],
  ["the title of a book", ["Dracula 18", "Dracula 19", "Dracula 20"], true],
  ["the pages of a document", ["Page 3 of 9", "Page 4 of 9", "Page 5 of 9"], true],
  ["a title on most pages", ["Der Wald", "Der Wald", "Es regnete.", "Der Wald"], true],
  ["numbers between strokes", ["– 9 –", "– 10 –", "– 11 –"], false],
])("%s: running heads go", (_what, edges, isTop) => {
  expect(shownOf(edges, isTop)).toEqual(edges.filter((edge) => edge === "Es regnete."));
});

test("a title that is set larger than the text stays, though each page begins with it", () => {
  const pages = BODIES.map((body) => pageOf(["Brief an Anna", "", ...body]));
  const shown = pages.map((lines) => lines.map(({ text }) => text));
  expect(textsOf(pages)).not.toEqual(shown);
  expect(textsOf(pages.map(([title, ...body]) => [{ ...title!, size: 18 }, ...body]))).toEqual(shown);
});

test("a program that goes on at the top of the pages stays", () => {
  const program = [10, 20, 30, 40].map((line) => [
    `${line} print letter ${line}`,
    `${line + 1} print letter ${line + 1}`,
  ]);
  const pages = program.map((lines, page) => [...lines, ...(BODIES[page] ?? [])]);
  expect(textsOf(pages.map(pageOf))).toEqual(pages);
});

test("the number of a chapter goes from the heads of its pages, as does the title that a chapter's start interrupts", () => {
  const heads = ["Der Wald", "II", "Der Wald", "II", "", "", "Der Wald", "", "", "III", "Der Wald", "III"];
  const bodyOf = (page: number) => [...(BODIES[page % 4] ?? []), `Seite ${page}.`];
  const pages = heads.map((head, page) => pageOf([head, "", ...bodyOf(page), "", `${page + 9}`]));
  expect(textsOf(pages)).toEqual(heads.map((_, page) => bodyOf(page)));
});

test("pages that say the same keep their text, but not their numbers", () => {
  const body = [...(BODIES[0] ?? []), ...(BODIES[1] ?? [])];
  expect(textsOf(["7", "8", "9"].map((number) => pageOf([...body, number])))).toEqual([body, body, body]);
});

test("the numbers of poems stay where the pages have their own", () => {
  const poems = BODIES.map((body, page) => [`Sonnet ${page + 18}`, ...body]);
  expect(textsOf(poems.map((poem, page) => pageOf([...poem, `${page + 30}`])))).toEqual(poems);
});

test("the number of a chapter above its text is no number of a page", () => {
  const pages = BODIES.map((body, page) => (page === 2 ? ["2", ...body] : body));
  expect(textsOf(pages.map((lines, page) => pageOf([...lines, "", `${page + 30}`])))).toEqual(pages);
});

// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { enrichText } from "../enrichment/enrichText.ts";
import type { EnrichedSentence } from "../sentences/sentences.ts";
import { paginate } from "./paginate.ts";
import { StreamingDomProbe } from "./StreamingDomProbe.ts";
import { drawLetterPage } from "./testing/letterPage.ts";

afterEach(() => vi.restoreAllMocks());

const sentencesOf = (text: string) => [...enrichText(text, { stored: [], manual: [] })].flat();

/** They are measured as they come: so many paragraphs at a time. */
async function pagesOf(sentences: readonly EnrichedSentence[], page: HTMLElement, atOnce = sentences.length) {
  const portions = Map.groupBy(sentences, ({ paragraphIdx }) => Math.floor(paragraphIdx / atOnce)).values();
  const probe = new StreamingDomProbe(page);
  const pages: string[] = [];
  for await (const found of paginate(portions, probe)) {
    pages.push(
      found
        .map(({ displayText }) => displayText)
        .join("")
        .trim(),
    );
  }
  probe.remove();
  return pages;
}

const PLAIN = "Ah, he came.\n\nHe ate, and I sat. Yes, we did. No, he left then. So, we stayed.";
const VERSE = "Ah, he came.\n\nO rose,\nthou art\nsick.\n\nWe ate, then slept. Yes, we did.";
const CHAPTER =
  "Chapter 1\n\nWe ate, then slept all day long. Yes, we did. No, he left at midnight, alone. So, we stayed.";

test.each([
  [
    "ten letters to a line",
    PLAIN,
    [101, 80],
    "en",
    ["Ah, he came.He ate, and I sat.", "Yes, we did. No, he left then.", "So, we stayed."],
  ],
  [
    "words, which the page draws a little wider",
    PLAIN,
    [100, 80],
    "en",
    ["Ah, he came.", "He ate, and I sat. Yes, we did.", "No, he left then. So, we stayed."],
  ],
  [
    "characters, which it doesn't",
    PLAIN,
    [100, 60],
    "ja",
    ["Ah, he came.", "He ate, and I sat.", "Yes, we did. No, he left then.", "So, we stayed."],
  ],
  [
    "verse that leaves too little room below it",
    VERSE,
    [101, 179],
    "en",
    ["Ah, he came.O rose,\nthou art\nsick.", "We ate, then slept. Yes, we did."],
  ],
  [
    "verse with just enough room below it",
    VERSE,
    [101, 180],
    "en",
    ["Ah, he came.O rose,\nthou art\nsick.We ate, then slept.", "Yes, we did."],
  ],
  [
    "a heading with too little room for an initial",
    CHAPTER,
    [201, 89],
    "en",
    ["Chapter 1", "We ate, then slept all day long. Yes, we did. No, he left at midnight, alone.", "So, we stayed."],
  ],
  [
    "a heading and an initial",
    CHAPTER,
    [201, 90],
    "en",
    ["Chapter 1We ate, then slept all day long.", "Yes, we did. No, he left at midnight, alone. So, we stayed."],
  ],
  [
    "a sentence that would be taken for a heading, were it the page's last",
    "Ah, he came.\n\nKapitel 1. He ate, and I sat.",
    [101, 80],
    "en",
    ["Ah, he came.", "Kapitel 1. He ate, and I sat."],
  ],
] as const)("pages are filled with %s", async (_what, text, [width, height], language, pages) => {
  expect(await pagesOf(sentencesOf(text), drawLetterPage(width, height, language))).toEqual(pages);
});

test("pages are the same however many paragraphs are known when they are measured", async () => {
  const long = `${PLAIN.replace("\n\n", " ")} So, it rained, and went on until night. `.repeat(2);
  const ending = "Ah, he came, and left. Kapitel 1.";
  const sentences = sentencesOf([CHAPTER, long, ending, VERSE, "Epilogue", long, VERSE, ending, PLAIN].join("\n\n"));
  for (const [width, height] of [
    [101, 60],
    [101, 140],
    [201, 89],
  ] as const) {
    const page = drawLetterPage(width, height, "en");
    const pages = await pagesOf(sentences, page);
    for (const atOnce of [1, 3]) expect(await pagesOf(sentences, page, atOnce)).toEqual(pages);
    vi.restoreAllMocks();
  }
});

test("text is measured once its fonts are there", async () => {
  const page = drawLetterPage(101, 100, "en");
  const font = Promise.withResolvers<void>();
  const load = vi.fn(() => font.promise);
  const face = { family: "Book", unicodeRange: "U+0-FF", weight: "400", style: "normal", load };
  vi.stubGlobal("document", Object.assign(document, { fonts: [face] }));
  const pages = pagesOf(sentencesOf(PLAIN), page);
  await expect.poll(() => load).toHaveBeenCalledOnce();
  expect(document.querySelector("[data-reader-probe]")?.textContent).toBe("");
  font.resolve();
  expect(await pages).not.toEqual([]);
});

test("a worker is told how the page is drawn", () => {
  expect(new StreamingDomProbe(drawLetterPage(101, 100, "ja")).metrics()).toEqual({
    language: "ja",
    font: "normal 400 10px Book",
    fontSize: 10,
    maxWidth: 101,
    availableHeight: 100,
    lineHeight: 20,
    indent: 20,
    paragraphSpacing: 0,
    verseSpacing: 10,
  });
});

test("a page that isn't shown is a failure, since everything would fit on it", () => {
  const probe = new StreamingDomProbe(drawLetterPage(101, 100, "en"));
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect());
  expect(() => probe.countFitting(sentencesOf(PLAIN), 0, false)).toThrow("not shown");
});

test("a layout that has ended leaves nothing on the reader's screen", () => {
  const probe = new StreamingDomProbe(drawLetterPage(101, 100, "en"));
  probe.addBlock();
  const host = document.querySelector("[data-reader-probe]");
  expect(host?.children).not.toHaveLength(0);
  probe.remove();
  expect(host?.children).toHaveLength(0);
});

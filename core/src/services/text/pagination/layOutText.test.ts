/*
 * Tests how `layOutText` deals sentences out to pages and how `pageHolding` finds a single page,
 * with a probe that counts sentences in place of measuring. Stored sentences go in ready-made,
 * while a new text is first cut into sentences. The one probe is shared by all tests, so its
 * `remove` is cleared before each.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { enrichHere } from "../enrichment/testing/enrichHere.ts";
import type { SentenceRecord } from "../sentences/sentences.ts";
import type { SentenceCache } from "../storage/SentenceCache.ts";
import { layOutText, pageHolding } from "./layOutText.ts";
import type { PageProbe } from "./paginate.ts";

const PAGE_SENTENCES = 4;
const CHAPTER_SENTENCES = 10;
const remove = vi.fn();
const probe: PageProbe = {
  charsAtOnce: 0,
  async prepare() {},
  // Four sentences fill a page, and the last page takes what is left: of 10 sentences, 2 from
  // index 8 on.
  countFitting: (sentences, start) => Math.min(PAGE_SENTENCES, sentences.length - start),
  remove,
};
// Vitest moves this call above the imports, so `probe` may be read only within the inner function,
// which runs once the constant has its value.
vi.mock("./streamingProbe.ts", () => ({ streamingProbe: () => probe }));

beforeEach(() => {
  remove.mockClear();
  vi.stubGlobal("scheduler", { postTask: async (task: () => void) => task() });
});

/**
 * Each sentence is 12 characters long and a paragraph by itself, so `rawStart / 12` gives its
 * index back. Every tenth one, from 0 on, is a chapter heading.
 */
const stored = Array.from({ length: 2500 }, (_, sentenceIdx) => ({
  sentenceIdx,
  displayText: "Es regnete. ",
  rawStart: sentenceIdx * 12,
  paragraphIdx: sentenceIdx,
  isChapterHeading: sentenceIdx % CHAPTER_SENTENCES === 0,
})) as SentenceRecord[];
const pageElement = {} as HTMLElement;

function pagesOf(signal: AbortSignal) {
  const cache = { markRepaginating() {}, appendSentence() {} } as unknown as SentenceCache;
  const text = { rawContent: "", chapters: { stored: [], manual: [] }, corrections: [], textVersion: "v" };
  const layoutKey = { fontSize: 18, pageWidth: 600, pageHeight: 800, fontFamily: "" };
  return layOutText({ text, stored, cache, layoutKey, pageElement, signal });
}

test("every sentence of a stored text is on a page, in its order", async () => {
  const sentences: number[] = [];
  for await (const page of pagesOf(new AbortController().signal)) {
    // Checked before the page's sentences are added: the count so far is the index its first
    // sentence must have.
    expect(page).toMatchObject({ firstSentenceIdx: sentences.length, rawStart: sentences.length * 12 });
    sentences.push(...page.sentences.map(({ rawStart }) => rawStart / 12));
  }
  expect(sentences).toEqual(Array.from(stored.keys()));
  expect(remove).toHaveBeenCalledOnce();
});

test("a new text is cut into sentences, which a search hears of and the cache gets with their pages", async () => {
  enrichHere();
  const cached: SentenceRecord[] = [];
  const beginCompute = vi.fn();
  const cache = { beginCompute, appendSentence: (sentence: SentenceRecord) => cached.push(sentence) };
  const newText = { add: vi.fn(), end: vi.fn(), drop() {} };
  const rawContent = "Es regnete. ".repeat(6);
  const text = { rawContent, chapters: { stored: [], manual: [] }, corrections: [], textVersion: "new" };
  const layoutKey = { fontSize: 18, pageWidth: 600, pageHeight: 800, fontFamily: "" };
  const { signal } = new AbortController();
  const layout = { text, stored: undefined, newText, cache: cache as unknown as SentenceCache, layoutKey };
  for await (const page of layOutText({ ...layout, pageElement, signal })) {
    // When a page arrives, the cache must hold its sentences already, and none of a later page.
    expect(cached.slice(page.firstSentenceIdx)).toEqual(page.sentences);
  }
  expect(beginCompute).toHaveBeenCalledWith(layoutKey);
  expect(newText.end).toHaveBeenCalledOnce();
  // Six sentences at four to a page: four on page 1, two on page 2.
  expect(cached.map(({ contentHash, sentenceIdx, pageNumber }) => [contentHash, sentenceIdx, pageNumber])).toEqual(
    [1, 1, 1, 1, 2, 2].map((pageNumber, at) => ["new", at, pageNumber]),
  );
});

test("a book that was left gets no further page", async () => {
  const leaving = new AbortController();
  const pages = pagesOf(leaving.signal);
  await pages.next();
  leaving.abort();
  // The abort comes between two pages, so the next request has to fail, and the probe must still
  // be removed once.
  await expect(pages.next()).rejects.toThrow("aborted");
  expect(remove).toHaveBeenCalledOnce();
});

// Pages are counted from the chapter's heading: 13 is the fourth sentence from 10 and ends the
// first page, 14 begins the second. Counted from the start of the book, 13 would share a page with
// 12, 14 and 15. The last chapter begins at 2490, which leaves two sentences for its third page.
test.each([
  [0, [0, 1, 2, 3]],
  [13, [10, 11, 12, 13]],
  [14, [14, 15, 16, 17]],
  [2499, [2498, 2499]],
])("the page that holds sentence %i is found from its chapter", async (sentenceIdx, expected) => {
  const { signal } = new AbortController();
  const page = await pageHolding(stored[sentenceIdx] as SentenceRecord, { stored, pageElement, signal });
  expect(page?.map((sentence) => sentence.sentenceIdx)).toEqual(expected);
});

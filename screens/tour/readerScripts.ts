import { clientLogger } from "#core/base/logging/clientLogger.ts";
import type { TourToken } from "#core/home/tour/tourScript.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { prefetchAnalysis } from "#core/study/analysis/takeAnalysis.ts";
import { nounKindOf } from "#core/study/lookup/lookupWord.ts";
import { pageByRawOffset, pageParagraphTexts } from "#core/text/pages/pages.ts";
import { sentenceOfPassage } from "#core/text/sentences/sentenceOfPassage.ts";
import { queryOne } from "#design/tour/pageDriver.ts";
import { isStarterBook, TOUR_DEMO_WORD } from "./starterBook.ts";
import { byId, dragSelectWords, tourTap, waitForElement, waitUntil } from "./tourDriver.ts";

const CONTENT_WORDS = '[data-tour-target="content"] [data-testid="reader-page"] .reader-content [data-word]';
/** Copies of a page that is being turned. */
const CURLING = ".page-curl [data-word]";
const SETTLED_AFTER_MS = 800;
const SETTLE_PATIENCE_MS = 30_000;
const CONTENTS_PATIENCE_MS = 5000;
const MAX_TURNS = 5;
const MAX_CLASSIFIED = 15;
const MIN_WORD_LENGTH = 4;
const MAX_SENTENCE_WORDS = 40;
const CARD_PATIENCE_MS = 10_000;
const SENTENCE_END = /^\s*[.!?…]/;

let pageChangedAt = 0;
let lastPick: { page: string; word: string | null } | undefined;

useReaderStore.subscribe(({ currentPage }, before) => {
  if (currentPage !== before.currentPage) pageChangedAt = performance.now();
});

const reader = () => useReaderStore.getState();
const contentWords = () => [...document.querySelectorAll<HTMLElement>(CONTENT_WORDS)];
const languages = () => [reader().book?.language || "de", reader().targetLanguage] as const;

export async function waitPageSettled(token: TourToken): Promise<void> {
  const isSettled = () => {
    const { paginationState, repaginating, currentPage } = reader();
    const isDrawn = queryOne(CONTENT_WORDS) !== null && queryOne(CURLING) === null;
    const isQuiet = performance.now() - pageChangedAt > SETTLED_AFTER_MS;
    return paginationState === "ready" && !repaginating && currentPage !== null && isDrawn && isQuiet;
  };
  if (!(await waitUntil(token, isSettled, SETTLE_PATIENCE_MS))) {
    clientLogger.info("[tour] page never settled here, going on");
  }
}

/** The starter book begins with its title: the story is what there is to read. */
async function turnPastFrontMatter(token: TourToken): Promise<void> {
  await waitPageSettled(token);
  if (!isStarterBook(reader().book?.id)) return;
  // The contents come a moment after the pages.
  await waitUntil(token, () => reader().toc.length > 0, CONTENTS_PATIENCE_MS);
  const { toc, currentPage, pageIndex, sentenceReader } = reader();
  const chapter = toc[0];
  if (!chapter || !currentPage) return;
  const target =
    chapter.rawStart !== undefined && pageIndex?.pages.length
      ? pageByRawOffset(pageIndex, chapter.rawStart)
      : (await sentenceReader?.awaitSentence(chapter.sentenceIndex))?.pageNumber;
  if (!target) return;
  clientLogger.info("[tour] turn past front matter", { from: currentPage.pageNumber, to: target });
  const pageNumber = () => reader().currentPage?.pageNumber ?? target;
  for (let turns = 0; turns < MAX_TURNS && pageNumber() < target; turns += 1) {
    const before = pageNumber();
    await tourTap(token, byId("next-page-btn", "next-page-btn-mobile"), "next page");
    await waitUntil(token, () => pageNumber() > before);
    await waitPageSettled(token);
  }
}

/** The words worth showing: long enough, and not the first of a paragraph, which may hold the initial. */
function candidateWords(): HTMLElement[] {
  return contentWords().filter(
    (word) =>
      (word.dataset.word?.length ?? 0) >= MIN_WORD_LENGTH && word.parentElement?.querySelector("[data-word]") !== word,
  );
}

const isUnmarked = (word: HTMLElement) => word.dataset.kind !== "marked" && !word.closest('[data-kind="noted"]');

/** A noun, as far as the dictionary knows one on the page. The same page gives the same word. */
async function pickDemoWord(): Promise<string | null> {
  const page = `${reader().book?.id}:${reader().currentPage?.pageNumber}`;
  const candidates = candidateWords();
  const unmarked = candidates.filter(isUnmarked);
  const wordsOf = (elements: HTMLElement[]) => [...new Set(elements.map(({ dataset }) => dataset.word as string))];
  const words = wordsOf(unmarked.length > 0 ? unmarked : candidates);
  const demoWord = isStarterBook(reader().book?.id)
    ? wordsOf(candidates).find((word) => word === TOUR_DEMO_WORD.word)
    : undefined;
  if (demoWord && words.includes(demoWord)) return demoWord;
  if (lastPick?.page === page && lastPick.word && words.includes(lastPick.word)) return lastPick.word;
  const asked = words.slice(0, MAX_CLASSIFIED);
  const kinds = await Promise.all(asked.map((word) => nounKindOf(word, ...languages()).catch(() => null)));
  const noun = asked[kinds.indexOf("plain-noun")] ?? asked[kinds.indexOf("noun")];
  // Where the dictionary knows none, a marked word that has a card is better than one that may have none.
  const word = noun ?? demoWord ?? words[0] ?? null;
  lastPick = { page, word };
  return word;
}

/** Begins the analysis that the tour shows two steps later. */
function prefetchPageAnalysis(): void {
  const word = candidateWords()[0]?.dataset.word;
  const { currentPage } = reader();
  if (!word || !currentPage) return;
  void prefetchAnalysis(sentenceOfPassage(word, pageParagraphTexts(currentPage)), ...languages());
}

export async function showLookupStep(token: TourToken): Promise<void> {
  await turnPastFrontMatter(token);
  prefetchPageAnalysis();
  const word = await pickDemoWord();
  clientLogger.info("[tour] demo word", { word });
  const element = candidateWords().find(({ dataset }) => dataset.word === word);
  if (!element) return;
  await tourTap(token, element, `word ${word}`);
  await waitUntil(token, () => reader().selectedWord !== null, CARD_PATIENCE_MS);
}

/** The words of the sentence around the first candidate, and the point behind its full stop. */
function sentenceWordSpan(): { words: HTMLElement[]; end: { node: Node; offset: number } | null } {
  const all = contentWords();
  const endsSentence = (word: HTMLElement | undefined) => SENTENCE_END.test(word?.nextSibling?.textContent ?? "");
  let start = Math.max(0, all.indexOf(candidateWords()[0] as HTMLElement));
  while (start > 0 && !endsSentence(all[start - 1]) && all[start - 1]?.parentElement === all[start]?.parentElement) {
    start -= 1;
  }
  const words = all.slice(start, start + MAX_SENTENCE_WORDS);
  const last = words.findIndex(endsSentence);
  if (last < 0) return { words, end: null };
  const node = words[last]?.nextSibling as Node;
  const mark = SENTENCE_END.exec(node.textContent ?? "")?.[0].length ?? 0;
  return { words: words.slice(0, last + 1), end: node instanceof Text ? { node, offset: mark } : null };
}

export async function selectSentence(token: TourToken): Promise<boolean> {
  await turnPastFrontMatter(token);
  for (let attempt = 0; attempt < 2; attempt += 1) {
    const { words, end } = sentenceWordSpan();
    if (!(await dragSelectWords(token, words, end))) return false;
    if (getSelection()?.toString().trim()) return true;
    await waitPageSettled(token);
  }
  return false;
}

/** A word that is marked already stays so. */
export async function markDemoWord(token: TourToken): Promise<void> {
  const button = await waitForElement(token, byId("mark-vocab-btn", "unmark-vocab-btn"), CARD_PATIENCE_MS);
  if (button?.matches(byId("mark-vocab-btn"))) await tourTap(token, button, "mark word");
}

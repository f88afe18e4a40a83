// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { tourToken } from "#core/home/tour/tourScript.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ResolvedTocEntry } from "#core/text/chapters/tocResolution.ts";
import type { Page } from "#core/text/pages/pages.ts";
import { selectSentence, showLookupStep } from "./readerScripts.ts";

let dictionary: Record<string, string>;
vi.mock("#core/study/lookup/lookupWord.ts", () => ({
  nounKindOf: async (word: string) => dictionary[word] ?? Promise.reject(new Error("no answer")),
}));

const pressed: (string | undefined)[] = [];

/** Each word of the paragraphs stands in an element of its own; what is marked has a star. */
function showPage(pageNumber: number, ...paragraphs: string[]): void {
  const html = paragraphs.map((text) =>
    text.replace(/(\p{L}+)(\*?)/gu, (_, word, star) => {
      return `<span data-word="${word}"${star && ' data-kind="marked"'}>${word}</span>`;
    }),
  );
  document.body.innerHTML = `<div data-tour-target="content"><div data-testid="reader-page">
    <div class="reader-content"><p>${html.join("</p><p>")}</p></div></div></div>
    <button data-testid="next-page-btn" data-word="next page"></button>`;
  useReaderStore.setState({ currentPage: { pageNumber, sentences: [] } as unknown as Page });
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, "info").mockReturnValue();
  installMemoryPlatform();
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockReturnValue(new DOMRect(0, 0, 99, 20));
  Object.assign(document, { getAnimations: () => [], elementFromPoint: () => null });
  useReaderStore.setState({
    ...{ book: { id: "own" } as Book, paginationState: "ready", selectedWord: null },
    // A book of the reader's own isn't turned to its first chapter.
    ...{
      toc: [{ rawStart: 90 } as ResolvedTocEntry],
      pageIndex: { pages: [{ pageNumber: 9, rawStart: 90 }] } as never,
    },
  });
  pressed.length = 0;
  document.onclick = ({ target }) => {
    pressed.push((target as HTMLElement).dataset.word);
    useReaderStore.setState({ selectedWord: {} as never });
  };
});
afterEach(() => {
  document.onclick = null;
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function play<Answer>(script: Promise<Answer>): Promise<Answer> {
  await vi.runAllTimersAsync();
  return script;
}

test("the tour looks up a noun that isn't marked, of the same page the same one, and any word where none is known", async () => {
  dictionary = { schlief: "other", Wolken: "noun", Stube: "plain-noun", Wald: "plain-noun", Morgen: "plain-noun" };
  showPage(3, "Morgen schlief der Wald* unter Wolken, die Stube auch.");
  await play(showLookupStep(tourToken()));
  dictionary = { Wolken: "plain-noun" };
  await play(showLookupStep(tourToken()));
  dictionary = {};
  showPage(4, "Am Tag darauf regnete es.");
  await play(showLookupStep(tourToken()));
  expect(pressed).toEqual(["Stube", "Stube", "darauf"]);
});

test.each<[string, Partial<ReturnType<typeof useReaderStore.getState>>]>([
  ["are on their way", { paginationState: "building" }],
  ["are made anew", { repaginating: true }],
])("while the pages of a book %s, the tour presses no word", async (_how, state) => {
  dictionary = {};
  showPage(7, "Am Tag darauf regnete es.");
  useReaderStore.setState(state);
  const showing = showLookupStep(tourToken());
  await vi.advanceTimersByTimeAsync(5000);
  expect(pressed).toEqual([]);
  useReaderStore.setState({ paginationState: "ready", repaginating: false });
  await play(showing);
  expect(pressed).toEqual(["darauf"]);
});

test("the tour selects a whole sentence, once more when the page has lost it, and nothing on an empty page", async () => {
  showPage(5, "Er aß. Dann kam der Morgen! Es war kalt.");
  let presses = 0;
  document.onmouseup = () => {
    presses += 1;
    if (presses === 1) getSelection()?.removeAllRanges();
  };
  expect(await play(selectSentence(tourToken()))).toBe(true);
  document.onmouseup = null;
  expect([`${getSelection()}`, presses]).toEqual(["Dann kam der Morgen!", 2]);
  showPage(6, "");
  expect(await play(selectSentence(tourToken()))).toBe(false);
});

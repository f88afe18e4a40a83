// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { loadMessages } from "#core/base/locale/messages.ts";
import type { Book } from "#core/data/backend/records/books.ts";
import { lightUpAfter } from "#core/reader/navigation.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { setStorageProviders } from "#core/text/search/storageProviders.ts";
import { byTestId, click, render, settle } from "#design/testing/render.ts";
import { LitPassage } from "./LitPassage.ts";
import { SearchBar } from "./SearchBar.tsx";

test("late hits of what was typed before don't push away the newer ones", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  await loadMessages("en");
  const answers = new Map<string, PromiseWithResolvers<unknown[]>>();
  const query = (_bookId: string, text: string) => {
    answers.set(text, Promise.withResolvers());
    return answers.get(text)!.promise;
  };
  setStorageProviders({ searchService: { query, prepare() {} } as never });
  const hit = {
    firstSentenceIdx: 0,
    rawStart: 0,
    rawEnd: 1,
    matchOffsets: [],
    firstPage: 1,
    hitCount: 1,
    pages: [1],
    words: { rawStart: 3, rawEnd: 8 },
  };
  useReaderStore.getState().setBook({ id: "b" } as Book);
  useReaderStore.setState({ searchIndexReady: true, searchOpen: true });
  render(<SearchBar />);
  for (const typed of ["R", "Regen"]) act(() => useReaderStore.getState().setSearchQuery(typed));
  for (const [typed, context] of [
    ["Regen", "im Regen"],
    ["R", "Rad"],
  ] as const) {
    await expect.poll(() => answers.has(typed)).toBe(true);
    answers.get(typed)!.resolve([
      { ...hit, context },
      { ...hit, context: "…", firstSentenceIdx: 8, firstPage: 9, hitCount: 3 },
    ]);
    await settle();
  }
  expect(document.body.textContent).toContain("im Regen");
  expect(byTestId("search-match-count").textContent).toBe("1/2");
  expect(document.querySelector("[data-testid=search-empty]")).toBeNull();
  expect(document.querySelector("[aria-current=true]")?.textContent).toContain("im Regen");

  // Going back from the first match leads to the last.
  const goToPage = vi.fn(async () => {});
  useReaderStore.setState({ goToPage });
  const scrolledTo = vi.spyOn(Element.prototype, "scrollIntoView");
  click(byTestId("search-prev"));
  const last = document.querySelector("[aria-current=true]");
  expect([last?.textContent, scrolledTo.mock.contexts]).toEqual(["…Page 9×3", [last?.closest("li")]]);
  click(byTestId("search-next"));
  expect(goToPage.mock.calls).toEqual([[9], [1]]);

  // Before the pages are laid out, a match leads to its sentence.
  const goToSentence = vi.fn(async () => {});
  useReaderStore.setState({ goToSentence });
  act(() => useReaderStore.getState().setSearchMatches([{ ...hit, context: "im Regen", firstPage: null }], "Regen"));
  expect(document.body.textContent).toContain("Page …");
  click(byTestId("search-next"));
  expect(goToSentence).toHaveBeenCalledWith(0);

  // The pages come while a search is under way, and it is asked for once more.
  act(() => useReaderStore.getState().setSearchQuery("Nebel"));
  await expect.poll(() => answers.has("Nebel")).toBe(true);
  const first = answers.get("Nebel");
  act(() => useReaderStore.setState({ pageIndex: { pages: [] } }));
  await expect.poll(() => answers.get("Nebel") !== first).toBe(true);
  first?.resolve([{ ...hit, context: "im Nebel", firstPage: null }]);
  await settle();
  expect(document.body.textContent).toContain("im Nebel");

  // What is typed before the book's words are known is searched for as soon as they are.
  act(() => useReaderStore.setState({ searchIndexReady: false }));
  act(() => useReaderStore.getState().setSearchQuery("Tau"));
  await settle();
  expect(answers.has("Tau")).toBe(false);
  act(() => useReaderStore.setState({ searchIndexReady: true }));
  await expect.poll(() => answers.has("Tau")).toBe(true);

  // A search that fails has found nothing, and nobody waits for it.
  vi.spyOn(console, "error").mockReturnValue();
  act(() => useReaderStore.getState().setSearchQuery("Wald"));
  expect(document.querySelector("[data-testid=search-result-item]")).toBeNull();
  await expect.poll(() => answers.has("Wald")).toBe(true);
  expect(document.querySelector("[data-testid=search-empty]")).toBeNull();
  answers.get("Wald")!.reject(new Error("worker died"));
  await settle();
  expect(byTestId("search-empty").textContent).toContain("Wald");
  expect(byTestId("search-match-count").textContent).toBe("0/0");
  expect(document.querySelector(".search-overlay-list")).toBeNull();

  // Choosing a match shows its page and closes the list.
  act(() => useReaderStore.getState().setSearchMatches([{ ...hit, context: "im Wald", firstPage: 4 }], "Wald"));
  click(byTestId("search-result-item").querySelector("button") ?? byTestId("search-result-item"));
  expect([goToPage.mock.lastCall, useReaderStore.getState().searchOpen]).toEqual([[4], false]);
});

test("what a search has led to is lit up until its page is turned", async () => {
  vi.spyOn(console, "info").mockReturnValue();
  const lit = new Map<string, Range[]>();
  vi.stubGlobal("CSS", { highlights: lit });
  vi.stubGlobal("Highlight", Array);
  const page = openPage("Im Wald am See.");
  const pageAt = vi.fn(async () => page);
  useReaderStore.setState({ sentenceReader: { awaitPage: pageAt } as never });
  document.body.innerHTML = '<div data-curl-host><p class="reader-content">Im <b>Wald</b> am See.</p></div>';
  render(<LitPassage />);
  const words = () => lit.get("lit-passage")?.map(String);
  const { goToPage } = useReaderStore.getInitialState();
  await act(() => lightUpAfter(goToPage(1), { rawStart: 3, rawEnd: 7 }));
  expect(words()).toEqual(["Wald"]);
  // Whoever has gone on meanwhile finds nothing lit in the place of what they look at.
  await act(() => lightUpAfter(goToPage(1), { rawStart: 300, rawEnd: 307 }));
  expect(words()).toBeUndefined();
  vi.unstubAllGlobals();
});

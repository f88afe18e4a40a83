// @vitest-environment happy-dom
import { act } from "react";
import { expect, test } from "vitest";
import type { VocabularyEntry } from "#core/data/backend/records/vocabulary.ts";
import { recallVocabKey } from "#core/reader/recall/recallItems.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { MarginGlossary } from "./MarginGlossary.tsx";

const entryOf = (word: string, nextReviewAt: string, baseForm: string | null = word) =>
  ({
    id: word,
    bookId: "local_a",
    word,
    baseForm,
    meaning: "…",
    forms: [],
    language: "de",
    nextReviewAt,
  }) as unknown as VocabularyEntry;

test("the margin has the marked words of the page that is shown, without those that recall covers on it", async () => {
  const page = openPage("Im Wald am See.");
  const [past, future] = ["2020-01-01T00:00:00Z", "2999-01-01T00:00:00Z"];
  useReaderStore
    .getState()
    .setVocabularyEntries([entryOf("See", past), entryOf("am", future, "an"), entryOf("Berg", past, null)]);
  await showScreen(<MarginGlossary />);
  const words = () =>
    [...document.querySelectorAll<HTMLElement>("[data-testid=margin-vocab-word]")].map(
      ({ parentElement, dataset }) => parentElement!.textContent + (dataset.covered === undefined ? "" : " covered"),
    );
  expect(words()).toEqual(["1an…", "2See…"]);
  const { begin, check, end, toggleReveal } = useRecallStore.getState();
  act(() => begin("local_a"));
  expect(words()).toEqual(["1an…", "2See… covered"]);
  act(() => toggleReveal(recallVocabKey(entryOf("See", past))));
  expect(words()).toEqual(["1an…", "2See…"]);
  act(check);
  expect(words()).toEqual(["1an…", "2See…"]);
  act(end);
  act(() => useReaderStore.getState().setCurrentPage({ ...page, pageNumber: 2, displayText: "Auf dem Berg." }));
  expect(words()).toEqual(["1Berg…"]);
});

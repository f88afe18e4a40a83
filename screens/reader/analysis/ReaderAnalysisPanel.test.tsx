// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { posLabel } from "#core/data/vocabulary/partsOfSpeech.ts";
import type { AnalyzedSentence } from "#core/reader/readerState.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { byTestId, click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { ReaderParagraphs } from "../page-text/ReaderParagraphs.tsx";
import { PosLegend } from "./PosLegend.tsx";
import { ReaderAnalysisPanel } from "./ReaderAnalysisPanel.tsx";

const words = ["»", "Er", "ging", "’s", "an", "«", ",", "sie", "blieb,", "usw."].map((word) => ({
  word,
  posCategory: "verb",
}));
const structure = `${"Hauptsatz und ".repeat(12)}Ende`;
const sentence = {
  originalText: "»Er ging’s an«, sie blieb, usw.",
  words,
  structure,
  translation: "He left.",
} as AnalyzedSentence;

let study: Study;
beforeEach(async () => {
  vi.spyOn(console, "info").mockReturnValue();
  study = await installStudy();
});
afterEach(() => study.memory.close());

test("an analysed sentence reads as it is written, and tells more of its structure to whoever asks", async () => {
  openPage("Er ging, sie blieb usw.");
  await showScreen(<ReaderAnalysisPanel />);
  const { setSelectedText, setAnalysisResults, setAnalysisLoading } = useReaderStore.getState();
  act(() => {
    setSelectedText("Er ging, sie blieb usw.");
    setAnalysisLoading(true);
  });
  expect(document.querySelector("[aria-busy=true]")).not.toBeNull();
  // The hint that a model of this computer is slow comes only after a while.
  expect(document.querySelector("[data-instance=llm-slow-hint]")).toBeNull();
  await expect.poll(() => act(async () => document.querySelector("[data-instance=llm-slow-hint]"))).not.toBeNull();
  act(() => setAnalysisResults([sentence]));
  // Each word carries the name of its part of speech.
  expect(document.querySelector(".sentence-analysis-words")?.textContent?.replaceAll("VERB", "")).toBe(
    sentence.originalText,
  );
  const shown = () => document.querySelector(".expandable-text-body")!.textContent!;
  // No piece of a word stands at the end.
  expect(shown()).toMatch(/ (Hauptsatz|und)…$/);
  click(document.querySelector<HTMLElement>(".expandable-text button")!);
  expect(shown()).toBe(structure);
  const asked = [...document.querySelectorAll<HTMLElement>(".pos-token-word")];
  expect(asked).toHaveLength(words.length - 3);
  click(asked[5]!);
  expect(useReaderStore.getState().selectedWord).toBe("blieb");
  // A model that names no words may have said something of the sentence all the same.
  act(() => setAnalysisResults([{ ...sentence, words: [], structure: "" }]));
  expect(shown()).not.toBe("");
  expect(document.querySelector(".sentence-analysis-words")?.textContent).toBe(sentence.originalText);
  act(() => setAnalysisResults([]));
  expect(byTestId("sentence-analysis").textContent).toContain("No analysis results");
  click(byTestId("back-to-reader"));
  expect(document.querySelector("[data-testid=sentence-analysis]")).toBeNull();
});

test("a colour of the legend is switched off and on again on the page", async () => {
  openPage("Er ging.");
  await showScreen(
    <>
      <PosLegend />
      <ReaderParagraphs paragraphs={[]} />
    </>,
  );
  expect(document.querySelector("[data-testid=poslegend]")).toBeNull();
  act(() => useReaderStore.getState().setPOSHighlight({ text: "Er ging.", tokens: [], paragraphIndex: 0 }));
  const isWaiting = () => byTestId("poslegend").getAttribute("aria-busy");
  expect(isWaiting()).toBe("true");
  const tokens = [{ word: "ging", posCategory: "verb" }] as never;
  act(() => useReaderStore.getState().setPOSHighlight({ text: "Er ging.", tokens, paragraphIndex: 0 }));
  expect(isWaiting()).toBe("false");
  const verbs = () => document.querySelectorAll<HTMLElement>("[data-testid=poslegend] button")[1]!;
  const states = [0, 1, 2].map((presses) => {
    if (presses > 0) click(verbs());
    const { style } = document.querySelector<HTMLElement>(".reader-content")!;
    const shown = ["noun", "verb"].map((category) => style.getPropertyValue(`--shown-${category}`));
    return [verbs().getAttribute("aria-pressed"), ...shown];
  });
  expect(states).toEqual([
    ["true", "", ""],
    ["false", "", "currentcolor"],
    ["true", "", ""],
  ]);
  // The parts of speech have the names that the book's own language gives them.
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "fr" } })));
  expect(document.querySelector("[data-testid=poslegend] button")?.textContent).toBe(
    posLabel("noun", "fr").abbreviation,
  );
});

// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { byTestId, click, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { WordPopoverHost } from "./WordPopover.tsx";

let study: Study;

beforeEach(async () => {
  study = await installStudy();
  openPage("Das Haus am See. Ein Haus brennt.");
});
afterEach(() => {
  vi.unstubAllGlobals();
  study.memory.close();
});

const noun = (base: string, meaning: string) => ({ base, meaning, pos: "noun", posCategory: "noun" });
const tap = async (word: string, rawStart: number) => {
  act(() => void openWordCard(word, { x: 0, y: 0, w: 9, h: 9, rawStart }, "Ein Haus brennt."));
  await settle();
};
const words = () => study.memory.database.select("SELECT word, raw_start FROM hybrid_vocabulary WHERE deleted = 0", []);
const marked = () => useReaderStore.getState().vocabularyEntries.map(({ word }) => word);

test("a word is marked where it was tapped, and taken out again by the same button", async () => {
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 21);
  expect(byTestId("word-popover").textContent).toContain("house");
  const mark = byTestId("mark-vocab-btn");
  click(mark);
  click(mark);
  await settle();
  expect([await words(), marked()]).toEqual([[{ word: "Haus", raw_start: 21 }], ["Haus"]]);
  // The second half of a double click.
  act(() => void byTestId("unmark-vocab-btn").dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 2 })));
  await settle();
  expect(marked()).toEqual(["Haus"]);
  click(byTestId("unmark-vocab-btn"));
  await settle();
  expect([await words(), marked()]).toEqual([[], []]);
});

test("the card shows the word that was tapped last, whatever is explained first", async () => {
  const late = Promise.withResolvers<unknown>();
  Object.assign(study.model, { Haus: () => late.promise, See: noun("See", "lake") });
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 4);
  act(() => void openWordCard("See", { x: 0, y: 0, w: 9, h: 9, rawStart: 12 }, "Am See."));
  await settle();
  late.resolve(noun("Haus", "house"));
  await settle();
  expect(byTestId("word-popover").textContent).toContain("lake");
  click(byTestId("word-popover-close"));
  expect(document.querySelector("[data-testid=word-popover]")).toBeNull();
});

test("a word is spoken until it is pressed again, or its card closes", async () => {
  const speech = { speak: vi.fn(), stop: vi.fn() };
  setPlatform({ ...platform, speech });
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 4);
  const button = byTestId("tts-button");
  for (let times = 0; times < 3; times++) click(button);
  expect([speech.speak.mock.calls.length, speech.stop.mock.calls.length]).toEqual([2, 1]);
  click(byTestId("word-popover-close"));
  expect(speech.stop).toHaveBeenCalledTimes(2);
});

test("the sentence of a word is explained in the place of its card", async () => {
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 21);
  click(byTestId("analyse-sentence-btn"));
  const { selectedWord, selectedText } = useReaderStore.getState();
  expect([selectedWord, selectedText]).toEqual([null, "Ein Haus brennt."]);
  await settle();
});

test("in recall, the card doesn't tell the covered words of its sentence until the answers are checked", async () => {
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  const { begin, check, end } = useRecallStore.getState();
  act(() => begin(useReaderStore.getState().book!.id));
  await tap("Haus", 21);
  expect(byTestId("word-popover").textContent).not.toContain("brennt");
  act(check);
  expect(byTestId("word-popover").textContent).toContain("Ein Haus brennt.");
  act(end);
});

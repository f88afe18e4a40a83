// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, setPlatform } from "#core/base/registry/platform.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { openWordCard } from "#core/study/lookup/wordCard.ts";
import { installStudy, type Study } from "#core/study/testing/installStudy.ts";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, click, pointer, settle, setWindowWidth } from "#design/testing/render.ts";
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
const open = (word: string, rawStart: number, sentence = "Ein Haus brennt.") =>
  act(() => void openWordCard(word, { x: 0, y: 0, w: 9, h: 9, rawStart }, sentence));
/** Resolves once the word is explained. */
const tap = async (...word: Parameters<typeof open>) => {
  open(...word);
  await expect.poll(() => act(async () => document.querySelector("[data-testid=word-card-skeleton]"))).toBeNull();
};
const words = () => study.memory.database.select("SELECT word, raw_start FROM hybrid_vocabulary WHERE deleted = 0", []);
const marked = () => useReaderStore.getState().vocabularyEntries.map(({ word }) => word);

test("a word is marked where it was tapped, and taken out again by the same button", async () => {
  study.model.Haus = noun("das Haus", "house");
  keepPressesTogether();
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 21);
  expect(byTestId("word-popover").textContent).toContain("house");
  const mark = byTestId("mark-vocab-btn");
  act(() => void mark.dispatchEvent(new MouseEvent("mousedown", { bubbles: true })));
  click(mark);
  click(mark);
  await settle();
  expect([await words(), marked()]).toEqual([[{ word: "Haus", raw_start: 21 }], ["Haus"]]);
  // The second half of a double click doesn't unmark the word again.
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
  open("Haus", 4);
  await settle();
  await tap("See", 12, "Am See.");
  late.resolve(noun("Haus", "house"));
  await settle();
  expect(byTestId("word-popover").textContent).toContain("lake");
  // While the next word is being explained, nothing of the last one is shown.
  study.model = { 'Word: "brennt"': () => new Promise(() => {}) };
  open("brennt", 26);
  await settle();
  expect(document.querySelector("[data-testid=word-popover]")).toBeNull();
  await tap("See", 12);
  click(byTestId("word-popover-close"));
  expect(document.querySelector("[data-testid=word-popover]")).toBeNull();

  // A press outside of the card closes it, too.
  await tap("See", 12);
  const isClosed = async () => {
    pointer(document.body, "pointerdown", 500, 500);
    return document.querySelector("[data-testid=word-popover]") === null;
  };
  await expect.poll(isClosed).toBe(true);
});

test("a word that is marked from an analysis is that of the analysed sentence", async () => {
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  act(() => useReaderStore.getState().setSelectedText("Ein Haus brennt."));
  act(() => void openWordCard("Haus", { x: 0, y: 0, w: 9, h: 9 }));
  await settle();
  click(byTestId("mark-vocab-btn"));
  await settle();
  expect(await words()).toEqual([{ word: "Haus", raw_start: 21 }]);
});

test("a card has a noun's article and plural, and a verb's dictionary form and conjugation", async () => {
  const verbTable = { tenses: ["Präsens", "Präteritum"], conjugation: [["brenne ab"], ["brannte ab"]] };
  study.model = {
    'Word: "Haus"': { ...noun("das Haus", "house"), nounInfo: { gender: "das", plural: "Häuser" } },
    'Word: "brennt"': { base: "abbrennen", meaning: "to burn down", pos: "verb" },
    Conjugate: verbTable,
  };
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 21);
  expect(byTestId("word-card-title-row").textContent).toBe("dasHaus");
  expect(document.querySelector("[data-gender=neuter]")?.textContent).toBe("das");
  expect(byTestId("word-popover").textContent).toContain("plural: Häuser");
  await tap("brennt", 26);
  await expect.poll(() => act(async () => byTestId("word-popover").textContent)).toContain("brannte");
  // The forms of the verb tell where it can be divided.
  expect(byTestId("word-card-title-row").textContent).toBe("brenntab·brennen");
  const restoreWidth = setWindowWidth(640);
  expect(byTestId("word-popover").textContent).not.toContain("brannte");
  restoreWidth();

  // The article is one of the book's language.
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "fr" } })));
  study.model = { 'Word: "See"': { ...noun("mer", "sea"), nounInfo: { gender: "f" } } };
  await tap("See", 12);
  expect(byTestId("word-card-title-row").textContent).toBe("lamer");
});

test("where the system speaks through the page, a word is spoken by a voice of its language, and silent with its card", async () => {
  const speak = vi.fn();
  const cancel = vi.fn();
  const voices = ["en-GB", "de-AT"].map((lang) => ({ lang }));
  vi.stubGlobal("speechSynthesis", { speak, cancel, getVoices: () => voices });
  vi.stubGlobal("SpeechSynthesisUtterance", class {});
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  await tap("Haus", 21);
  const isSpeaking = () => byTestId("tts-button").dataset.speaking === "true";
  click(byTestId("tts-button"));
  const [utterance] = speak.mock.lastCall!;
  expect([utterance.lang, utterance.voice, isSpeaking()]).toEqual(["de-DE", voices[1], true]);
  act(() => utterance.onend());
  expect(isSpeaking()).toBe(false);
  click(byTestId("tts-button"));
  act(() => speak.mock.lastCall![0].onerror({ error: "network" }));
  expect(isSpeaking()).toBe(false);
  click(byTestId("tts-button"));
  expect(cancel).not.toHaveBeenCalled();
  click(byTestId("word-popover-close"));
  expect(cancel).toHaveBeenCalledOnce();
});

test("a word is spoken until it is pressed again, or its card closes", async () => {
  const speech = { speak: vi.fn(), stop: vi.fn() };
  setPlatform({ ...platform, speech });
  study.model.brennt = { base: "brennen", meaning: "to burn", pos: "verb" };
  await showScreen(<WordPopoverHost />);
  await tap("brennt", 26);
  const button = byTestId("tts-button");
  const offered = [1, 2, 3].map(() => {
    click(button);
    return button.title;
  });
  expect(offered).toEqual(["Stop", "Listen", "Stop"]);
  // The word is spoken slowly, and as it stands in the text.
  const spoken = ["brennt", "de-DE", { rate: 0.85, onEnd: expect.any(Function) }];
  expect([speech.speak.mock.calls, speech.stop.mock.calls.length]).toEqual([[spoken, spoken], 1]);
  click(byTestId("word-popover-close"));
  expect(speech.stop).toHaveBeenCalledTimes(2);
});

test("the sentence of a word is explained in the place of its card", async () => {
  study.model.Haus = noun("Haus", "house");
  await showScreen(<WordPopoverHost />);
  // The word may also stand in another sentence; the tapped one is analysed.
  await tap("Haus", 21, "Haus");
  click(byTestId("analyse-sentence-btn"));
  const { selectedWord, selectedText } = useReaderStore.getState();
  expect([selectedWord, selectedText]).toEqual([null, "Ein Haus brennt."]);
  await settle();
  // A word without a sentence has nothing to analyse.
  await tap("Haus", 21, "");
  expect(document.querySelector("[data-testid=analyse-sentence-btn]")).toBeNull();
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

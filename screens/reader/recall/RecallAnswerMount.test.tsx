// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { recallAnswers, useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { type OcrEngine, type OcrLine, type OcrSession, setOcrEngineFactory } from "#core/text/ocr/ocrEngine.ts";
import { byTestId, click, pointer, settle } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { RecallAnswerMount } from "./RecallAnswerMount.tsx";

/** Each function says what is read on a sheet, the first sheet first. */
let readings: ((text: string | Error) => void)[] = [];
/** The recogniser is ready at once, unless a test says otherwise. */
let recogniser = Promise.resolve();
const session: Partial<OcrSession> = {
  ready: () => recogniser,
  recognizeLine: () =>
    new Promise((resolve, reject) =>
      readings.push((text) => (text instanceof Error ? reject(text) : resolve([{ text } as OcrLine]))),
    ),
};
const open = vi.fn(async (_languages: unknown) => session as OcrSession);
const engine: Partial<OcrEngine> = {
  languages: async () => ["de", "fr", "es"],
  open,
  dispose() {},
};

beforeEach(async () => {
  readings = [];
  vi.spyOn(console, "error").mockReturnValue();
  setOcrEngineFactory(async () => engine as OcrEngine);
  openPage("Im Wald am See.");
  useRecallStore.setState(useRecallStore.getInitialState());
  useRecallStore.getState().begin("local_a");
  await showScreen(<RecallAnswerMount />);
  await openCard("Wald");
});

const context = { before: "", after: "", gapCh: 4 };
const itemOf = (text: string) => ({ id: text, text, start: 0, context, anchor: { x: 0, y: 0, w: 1, h: 1 } });
const readIn = (language: string) =>
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language } })));
const said = () => document.querySelector(".recall-answer-reads")?.textContent;

async function openCard(text: string): Promise<void> {
  act(() => useRecallStore.getState().openAnswer(itemOf(text)));
  await settle();
  click(byTestId("recall-answer-mode-write"));
}

function write(): void {
  const sheet = byTestId("recall-answer-sheet").querySelector("svg") ?? byTestId("recall-answer-sheet");
  pointer(sheet, "pointerdown", 5, 5, { isPrimary: true });
  pointer(sheet, "pointermove", 9, 9, { isPrimary: true });
  pointer(sheet, "pointerup", 9, 9, { isPrimary: true });
}

async function answer(reading: number, text: string | Error): Promise<void> {
  await expect.poll(() => readings.length).toBeGreaterThan(reading);
  readings[reading]!(text);
  await settle();
}

const answers = () =>
  Object.entries(recallAnswers(useRecallStore.getState())).map(([id, { mine }]) => `${id}: ${mine}`);

test("what was written by hand is no answer once its card was closed, also if another one is open by then", async () => {
  expect(controlNames(document.body)).toEqual(["Type", "Write", "Clear", "Cancel", "Check"]);
  click(byTestId("recall-answer-mode-type"));
  expect(controlNames(document.body)).toEqual(["Type", "Write", "Type the word", "Cancel", "Check"]);
  click(byTestId("recall-answer-mode-write"));
  write();
  click(byTestId("recall-answer-save"));
  click(byTestId("recall-answer-cancel"));
  await openCard("See");
  await answer(0, "Wald");
  expect(answers()).toEqual([]);
  write();
  click(byTestId("recall-answer-save"));
  await answer(1, "Meer.");
  expect(answers()).toEqual(["See: Meer"]);
  // An answer can be changed.
  await openCard("See");
  const typed = () => {
    click(byTestId("recall-answer-mode-type"));
    return byTestId<HTMLInputElement>("recall-answer-input").value;
  };
  expect(typed()).toBe("Meer");
  // The next card may be opened over it.
  await openCard("Wald");
  expect(typed()).toBe("");
});

test("whoever writes before the recogniser is there is told that it is coming", async () => {
  const opening = Promise.withResolvers<void>();
  recogniser = opening.promise;
  click(byTestId("recall-answer-cancel"));
  // The recogniser for the other tests' language is open already, so this one takes another language.
  readIn("fr");
  open.mockClear();
  await openCard("bois");
  write();
  expect(said()).toContain("Loading the text recognizer…");
  opening.resolve();
  await answer(0, "bois");
  expect(said()).toBe("Reads as bois");
  // The recogniser takes much memory, so it isn't opened for somebody who types.
  click(byTestId("recall-answer-cancel"));
  readIn("es");
  act(() => useRecallStore.getState().openAnswer(itemOf("bosque")));
  await settle();
  expect(open.mock.calls).toEqual([[["fr"]]]);
  // Where it doesn't know the letters, nobody is offered a sheet.
  const isSheetOffered = () => document.querySelector("[data-testid=recall-answer-mode-write]") !== null;
  const offered = [isSheetOffered()];
  readIn("ru");
  await settle();
  expect([...offered, isSheetOffered()]).toEqual([true, false]);
});

test("a recogniser that couldn't be opened is opened for the next stroke", async () => {
  open.mockRejectedValueOnce(new Error("out of memory"));
  click(byTestId("recall-answer-cancel"));
  readIn("es");
  await openCard("bosque");
  await settle();
  write();
  expect(said()).not.toContain("Loading");
  await answer(0, "bosque");
  expect(said()).toBe("Reads as bosque");
});

test("the sheet shows what was read last, whatever comes late or can't be read", async () => {
  const read = () => byTestId("recall-answer-read").textContent;
  write();
  await expect.poll(() => readings.length).toBe(1);
  write();
  await answer(1, "Wald");
  await answer(0, "Wa");
  expect(read()).toBe("Wald");
  write();
  await answer(2, new Error("out of memory"));
  expect(read()).toBe("Wald");
  // The card stays, so that the word can be typed.
  click(byTestId("recall-answer-save"));
  await settle();
  expect([answers(), useRecallStore.getState().answering?.id]).toEqual([[], "Wald"]);
  // A sheet that is being read isn't read a second time.
  expect(readings).toHaveLength(3);
  click(byTestId("recall-answer-clear"));
  write();
  expect(read()).not.toBe("Wald");
});

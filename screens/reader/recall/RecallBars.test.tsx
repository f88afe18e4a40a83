// @vitest-environment happy-dom
import { act } from "react";
import { expect, test } from "vitest";
import type { InkMark } from "#core/data/backend/records/ink.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { setInteractionMode } from "#core/reader/useInteractionModeStore.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { byTestId, click, setWindowWidth } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { RecallBars } from "./RecallBars.tsx";
import { RecallDiffLine } from "./RecallDiffLine.tsx";

test("recall counts what is left, what was written and what was right, and ends when its address is left", async () => {
  openPage("Im Wald am See.");
  const marks = ["Wald", "See", "Im"].map(
    (exact) => ({ id: exact, bookId: "local_a", kind: "circle", exact }) as InkMark,
  );
  // A line that joins words covers none.
  useInkStore.setState({ marks: [...marks, { ...marks[0]!, id: "link", kind: "link" }] });
  const screen = await showScreen(<RecallBars />, "/read/local_a?recall=1");
  const bar = () => byTestId("recall-bar").textContent;
  expect(bar()).toBe("Recall3 leftCheck");
  const write = (id: string, text: string) =>
    act(() => {
      const context = { before: "", after: "", gapCh: 4 };
      useRecallStore.getState().openAnswer({ id, text: id, start: 0, context, anchor: { x: 0, y: 0, w: 1, h: 1 } });
      useRecallStore.getState().saveAnswer(text);
    });
  for (const [count, mine] of ["Wald", "Meer"].entries()) {
    write(["Wald", "See"][count]!, mine);
    const { role, textContent } = byTestId("recall-toast");
    expect([role, textContent]).toEqual(["status", `${count + 1} writtenCheck`]);
  }
  // While an answer's card is open, checking isn't offered.
  const isOffered = () => document.querySelector("[data-testid=recall-toast]") !== null;
  const context = { before: "", after: "", gapCh: 4 };
  const item = { id: "Im", text: "Im", start: 0, context, anchor: { x: 0, y: 0, w: 1, h: 1 } };
  act(() => useRecallStore.getState().openAnswer(item));
  expect(isOffered()).toBe(false);
  act(() => useRecallStore.getState().closeAnswer());
  expect(isOffered()).toBe(true);
  click(byTestId("recall-toast-check"));
  expect(bar()).toBe("Check1 of 2 exactCover all again");
  const isChecking = [1, 2].map(() => {
    click(byTestId("recall-bar-done"));
    return useRecallStore.getState().checking;
  });
  expect(isChecking).toEqual([false, true]);
  act(() => useRecallStore.getState().coverAgain());
  write("Wald", "Wald");
  click(byTestId("recall-toast-check"));
  click(document.querySelector<HTMLElement>('[title="Leave recall"]')!);
  act(() => screen.navigate(-1));
  expect([screen.address, useRecallStore.getState().bookId]).toEqual(["/read/local_a", null]);
  // After a check, another round begins anew.
  act(() => screen.navigate("/read/local_a?recall=1"));
  expect(bar()).toBe("Recall3 leftCheck");
  act(() => useInkStore.setState({ marks: [] }));
  expect(bar()).toBe("RecallAll seenCheck");
  act(() => screen.navigate("/read/local_a"));
  expect(useRecallStore.getState().bookId).toBeNull();
  // Handwriting in Russian can't be read, so there is no recall for Russian books.
  act(() => useReaderStore.setState(({ book }) => ({ book: { ...book!, language: "ru" } })));
  act(() => screen.navigate("/read/local_a?recall=1"));
  expect(useRecallStore.getState().bookId).toBeNull();
});

test("in a small window the bar gives its room to the card of a word and to the pens", async () => {
  openPage("Im Wald am See.");
  const restoreWidth = setWindowWidth(640);
  await showScreen(<RecallBars />, "/read/local_a?recall=1");
  const isShown = () => document.querySelector("[data-testid=recall-bar]") !== null;
  const { setSelectedWord } = useReaderStore.getState();
  const shown = [
    () => {},
    () => setSelectedWord("Wald"),
    () => setSelectedWord(null),
    () => setInteractionMode("ink", "test"),
    () => setInteractionMode("reading", "test"),
  ].map((change) => {
    act(change);
    return isShown();
  });
  expect(shown).toEqual([true, false, true, false, true]);
  restoreWidth();
});

test("the card of a word says what was written for it, and nothing of another's", async () => {
  openPage("Im Wald am See.");
  await showScreen(
    ["Wald", "See"].map((word) => (
      <div key={word} data-testid={word}>
        <RecallDiffLine word={word} />
      </div>
    )),
  );
  act(() => useRecallStore.setState({ bookId: "local_a", looking: { word: "Wald", mine: "Wld" } }));
  // The two are compared letter by letter.
  const letters = byTestId("Wald").querySelectorAll<HTMLElement>("[data-op]");
  expect(Array.from(letters, ({ dataset }) => dataset.op)).toEqual(["same", "miss", "same", "same"]);
  expect(byTestId("See").textContent).toBe("");
  const said = ["Wld", "Wald"].map((mine) => {
    act(() => useRecallStore.setState({ looking: { word: "Wald", mine } }));
    return byTestId("Wald").textContent;
  });
  expect(said).toEqual(["You wroteWald1 off", "You wroteWaldExact"]);
  act(() => useRecallStore.setState({ bookId: null, looking: null }));
});

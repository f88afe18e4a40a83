// @vitest-environment happy-dom
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { InkMark, InkMarkBody } from "#core/data/backend/records/ink.ts";
import { setRepositories } from "#core/data/repositories.ts";
import { useInkStore } from "#core/reader/ink/useInkStore.ts";
import { useRecallStore } from "#core/reader/recall/useRecallStore.ts";
import { openPage } from "#core/reader/testing/openPage.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { byTestId, click, pointer, press, render, settle } from "#design/testing/render.ts";
import { controlNames } from "#screens/testing/controlNames.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { InkPadMount } from "./InkPadMount.tsx";

const ANCHOR = { x: 0, y: 0, w: 9, h: 9 };
const markOf = (id: string) =>
  ({ id, bookId: "local_a", kind: "underline", rawStart: 3, rawEnd: 7, exact: "Wald", pad: null }) as InkMark;
const put = vi.fn(async (id: string, body: InkMarkBody) => ({ mark: { ...markOf(id), ...body } }));

beforeEach(() => {
  put.mockClear();
  setRepositories({ ink: { put } as never });
  openPage("Im Wald.");
  useInkStore.setState({ marks: [markOf("m1"), markOf("m2")], padId: "m1", padAnchor: ANCHOR });
});

const STROKE = "M0.0 16.0 L8.0 16.0 L792.0 16.0";

function write(end = "pointerup"): void {
  const sheet = byTestId("ink-pad-sheet").querySelector("svg")!;
  vi.spyOn(sheet, "getBoundingClientRect").mockReturnValue(new DOMRect(8, -8, 300, 200));
  const pen = { isPrimary: true };
  // A tap writes nothing.
  pointer(sheet, "pointerdown", 1, 5, pen);
  pointer(sheet, "pointerup", 1, 5, pen);
  pointer(sheet, "pointerdown", 8, 8, pen);
  pointer(sheet, "pointermove", 16, 8, pen);
  // The hand that rests on the sheet writes nothing either.
  pointer(sheet, "pointerdown", 50, 50, { isPrimary: false, pointerId: 2 });
  pointer(sheet, "pointermove", 60, 60, { isPrimary: false, pointerId: 2 });
  // The pen may leave the sheet before it is lifted.
  pointer(document.body, "pointermove", 800, 8, pen);
  pointer(document.body, end, 800, 8, pen);
  // A pen that is held above the paper draws nothing.
  pointer(sheet, "pointermove", 100, 100, pen);
}

/** The lines on the open sheet. */
const drawn = () =>
  [...document.querySelectorAll("[data-testid=ink-pad-sheet] path")].map((path) => path.getAttribute("d"));
const strokesSaved = () => put.mock.calls.map(([id, { pad }]) => [id, pad?.strokes.length]);

test("what was written beside a mark is saved when another one's sheet takes its place, and not when it is given up", async () => {
  await showScreen(<InkPadMount />);
  expect(controlNames(document.body)).toEqual(["Clear", "Cancel", "Done"]);
  write();
  expect(drawn()).toEqual([STROKE]);
  act(() => useInkStore.getState().openPad("m2", ANCHOR));
  await settle();
  expect(drawn()).toEqual([]);
  act(() => useInkStore.getState().openPad("m1", ANCHOR));
  expect(useInkStore.getState().padId).toBe("m1");
  expect(strokesSaved()).toEqual([["m1", 1]]);
  write();
  click(byTestId("ink-pad-cancel"));
  await settle();
  expect(strokesSaved()).toEqual([["m1", 1]]);
});

test("what was being written beside a mark is saved when its reader is signed out", async () => {
  await showScreen(<InkPadMount />);
  write();
  act(forgetPersonalState);
  await settle();
  expect(strokesSaved()).toEqual([["m1", 1]]);
});

test("a sheet doesn't come back with its book; Escape closes it and keeps what was written", async () => {
  render(<InkPadMount />).rerender(null);
  expect(useInkStore.getState().padId).toBeNull();
  expect(strokesSaved()).toEqual([]);

  await showScreen(<InkPadMount />);
  act(() => useInkStore.getState().openPad("m2", ANCHOR));
  // The system may end the stroke before the pen is lifted.
  write("pointercancel");
  expect(drawn()).toEqual([STROKE]);
  press(document, "Escape");
  await settle();
  expect(useInkStore.getState().padId).toBeNull();
  expect(strokesSaved()).toEqual([["m2", 1]]);
});

test("of two notes by hand the one that can't be saved is told, and can be saved again", async () => {
  await showScreen(<InkPadMount />);
  write();
  click(byTestId("ink-pad-done"));
  await settle();
  act(() => useInkStore.getState().openPad("m1", ANCHOR));
  expect(drawn()).toEqual([STROKE]);
  write();
  put.mockRejectedValueOnce(new Error("disk full"));
  click(byTestId("ink-pad-done"));
  await settle();
  expect(strokesSaved()).toEqual([
    ["m1", 1],
    ["m1", 2],
  ]);
  expect(useInkStore.getState().marks[0]?.pad?.strokes).toHaveLength(1);
  expect(useReaderStore.getState().toastMessage).not.toBeNull();
  // The strokes that could not be saved are still on the sheet.
  click(byTestId("ink-pad-done"));
  await settle();
  expect(strokesSaved().at(-1)).toEqual(["m1", 2]);
});

test("the sheet quotes the sentence of its mark, unless recall covers the words of that", async () => {
  await showScreen(<InkPadMount />);
  const quote = () => document.querySelector(".ink-pad-quote")?.textContent;
  const { begin, check, end } = useRecallStore.getState();
  const quotes = [() => {}, () => begin("local_a"), check].map((change) => {
    act(change);
    return quote();
  });
  expect(quotes).toEqual(["Im Wald.", "Wald", "Im Wald."]);
  act(end);
});

test("a note by hand that is wiped out is gone, and no empty one is left", async () => {
  const pad = { v: 1 as const, strokes: [{ pts: [1, 1, 2, 2] }] };
  useInkStore.setState({ marks: [{ ...markOf("m1"), pad }] });
  await showScreen(<InkPadMount />);
  click(byTestId("ink-pad-clear"));
  click(byTestId("ink-pad-done"));
  await settle();
  expect(put.mock.calls.map(([, body]) => body.pad)).toEqual([null]);
});

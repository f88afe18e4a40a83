// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, press, render } from "../testing/render.ts";
import { InkPad } from "./InkPad.tsx";
import { RecallAnswer } from "./RecallAnswer.tsx";

test("an answer is saved once, and an Escape that ends the composition of a character doesn't give it up", () => {
  const [onSave, onCancel] = [vi.fn(), vi.fn()];
  const labels = { type: "", write: "", placeholder: "", readsAs: "", clear: "", cancel: "", save: "" };
  const card = (busy: boolean) => (
    <RecallAnswer
      {...{
        before: "Im ",
        after: " ist es still.",
        gapCh: 4,
        draft: "Wald",
        mode: "type",
        busy,
        labels,
        onSave,
        onCancel,
      }}
      onDraft={vi.fn()}
      onMode={vi.fn()}
    />
  );
  const submit = () =>
    act(() => void byTestId("recall-answer").dispatchEvent(new Event("submit", { bubbles: true, cancelable: true })));
  // Mounting alone must move the focus into the field; nothing in the test calls focus.
  const { rerender } = render(card(false));
  // The field has the focus at once, as there is nothing else to do here.
  expect(document.activeElement).toBe(byTestId("recall-answer-input"));
  submit();
  // The card keeps no memory of its own saves. Only this `busy` from its owner makes the second
  // submit a dead end; without the rerender, `onSave` would be called twice.
  rerender(card(true));
  submit();
  expect(onSave).toHaveBeenCalledOnce();
  // An input method uses Escape to drop a half-written character. That press and a plain letter
  // must both leave `onCancel` alone, so that the last Escape is the one that counts.
  press(byTestId("recall-answer-input"), "Escape", { isComposing: true });
  press(byTestId("recall-answer-input"), "a");
  expect(onCancel).not.toHaveBeenCalled();
  press(byTestId("recall-answer-input"), "Escape");
  expect(onCancel).toHaveBeenCalledOnce();
});

test("what is being written by hand is seen at once, and can be typed where it can't be read", () => {
  const labels = { type: "", write: "", placeholder: "", readsAs: "Reads as", clear: "", cancel: "", save: "" };
  const none = { before: "", after: "", gapCh: 4, draft: "Wal", onDraft() {}, onMode() {}, onCancel() {}, onSave() {} };
  const sheet = { strokes: ["M0 0", "M1 1"], live: "M2 2", sheetEvents: {}, recognized: "木", onClear() {} };
  const { rerender } = render(<RecallAnswer {...none} labels={labels} mode="write" sheet={sheet} />);
  const paths = byTestId("recall-answer-sheet").querySelectorAll("path");
  // Finished strokes come first and the live one last, in the order in which they are drawn.
  expect(Array.from(paths, (path) => path.getAttribute("d"))).toEqual(["M0 0", "M1 1", "M2 2"]);
  expect(byTestId("recall-answer-read").textContent).toBe("木");
  const note = { quote: "Wald", ink: "red", labels: { clear: "", cancel: "", done: "" } };
  // `InkPad` takes the fields of the same sheet as props of its own, so two strokes and a live one
  // again make three paths.
  rerender(<InkPad {...note} {...sheet} onCancel={() => {}} onDone={() => {}} />);
  expect(byTestId("ink-pad-sheet").querySelectorAll("path")).toHaveLength(3);
  // The mode still says "write", but without a sheet the card falls back to the text field, which
  // is mounted anew and so takes the focus.
  rerender(<RecallAnswer {...none} labels={labels} mode="write" />);
  expect(document.activeElement).toBe(byTestId("recall-answer-input"));
});

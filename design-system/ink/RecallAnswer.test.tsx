// @vitest-environment happy-dom
import { act } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, press, render } from "../testing/render.ts";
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
  const { rerender } = render(card(false));
  submit();
  rerender(card(true));
  submit();
  expect(onSave).toHaveBeenCalledOnce();
  press(byTestId("recall-answer-input"), "Escape", { isComposing: true });
  press(byTestId("recall-answer-input"), "a");
  expect(onCancel).not.toHaveBeenCalled();
  press(byTestId("recall-answer-input"), "Escape");
  expect(onCancel).toHaveBeenCalledOnce();
});

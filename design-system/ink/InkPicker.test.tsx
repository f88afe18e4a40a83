// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, pointer, render, type } from "../testing/render.ts";
import { InkPicker } from "./InkPicker.tsx";

/**
 * Feeds each picked colour back as `ink`, as a real owner would; the picker shows only what it is
 * given.
 */
function Picker() {
  const [ink, setInk] = useState("#ff0000");
  return <InkPicker ink={ink} onColor={setInk} sample="Wald" hueLabel="Hue" />;
}

test("a colour that was made grey has the chosen hue when it gets colour again", () => {
  render(<Picker />);
  const field = byTestId("ink-field");
  // Nothing is laid out in the test, so the field gets a box by hand: x from 100 to 300 is
  // saturation 0 to 1, y from 100 to 200 is brightness 1 to 0.
  vi.spyOn(field, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 100, 200, 100));
  const colourAfter = (kind: string, x: number, y: number, target: Element = document.body) => {
    pointer(target, kind, x, y);
    return byTestId("ink-hex").textContent;
  };
  // A move without a press before it changes nothing.
  expect(colourAfter("pointermove", 100, 100, field)).toBe("#ff0000");
  // The top left corner is saturation 0 at full brightness, which is white.
  expect(colourAfter("pointerdown", 100, 100, field)).toBe("#ffffff");
  // White stays white at any hue, so the 120 can survive only in the picker's own state.
  type(byTestId<HTMLInputElement>("ink-hue"), "120");
  // Beside the field the pointer counts as one at its edge.
  expect([colourAfter("pointermove", 999, 100), colourAfter("pointermove", 300, 150)]).toEqual(["#00ff00", "#008000"]);
  // Ends the drag, so the next move is ignored again.
  pointer(document.body, "pointerup", 300, 150);
  expect(colourAfter("pointermove", 100, 100, field)).toBe("#008000");
});

test("another ink that is chosen beside the picker brings its own hue", () => {
  const picker = (ink: string) => <InkPicker ink={ink} onColor={vi.fn()} sample="Wald" hueLabel="Hue" />;
  const { rerender } = render(picker("#00ff00"));
  rerender(picker("#0000ff"));
  expect(byTestId<HTMLInputElement>("ink-hue").value).toBe("240");
});

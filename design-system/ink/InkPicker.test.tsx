// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { byTestId, pointer, render, type } from "../testing/render.ts";
import { InkPicker } from "./InkPicker.tsx";

function Picker() {
  const [ink, setInk] = useState("#ff0000");
  return <InkPicker ink={ink} onColor={setInk} sample="Wald" hueLabel="Hue" />;
}

test("a colour that was made grey has the chosen hue when it gets colour again", () => {
  render(<Picker />);
  const field = byTestId("ink-field");
  field.setPointerCapture = vi.fn();
  vi.spyOn(field, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 100, 200, 100));
  const pick = (x: number, y: number) => {
    pointer(field, "pointerdown", x, y);
    return byTestId("ink-hex").textContent;
  };
  field.hasPointerCapture = () => false;
  pointer(field, "pointermove", 100, 100);
  expect(byTestId("ink-hex").textContent).toBe("#ff0000");
  expect(pick(100, 100)).toBe("#ffffff");
  type(byTestId<HTMLInputElement>("ink-hue"), "120");
  // A press beside the field counts as one at its edge.
  expect([pick(999, 100), pick(300, 150)]).toEqual(["#00ff00", "#008000"]);
});

test("another ink that is chosen beside the picker brings its own hue", () => {
  const picker = (ink: string) => <InkPicker ink={ink} onColor={vi.fn()} sample="Wald" hueLabel="Hue" />;
  const { rerender } = render(picker("#00ff00"));
  rerender(picker("#0000ff"));
  expect(byTestId<HTMLInputElement>("ink-hue").value).toBe("240");
});

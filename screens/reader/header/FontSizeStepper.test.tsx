// @vitest-environment happy-dom
import { useState } from "react";
import { expect, test } from "vitest";
import { click } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { FontSizeStepper } from "./FontSizeStepper.tsx";

function Stepper() {
  const [size, setSize] = useState(20);
  return (
    <>
      <FontSizeStepper fontSize={size} onChange={setSize} />
      <output>{size}</output>
    </>
  );
}

test("the text size stays within its ends, and the track between the buttons leads round", async () => {
  await showScreen(<Stepper />);
  const sizesAfter = (selector: string, presses: number) => {
    for (let press = 0; press < presses; press += 1) click(document.querySelector<HTMLElement>(selector)!);
    return Number(document.querySelector("output")?.textContent);
  };
  const [smaller, larger] = ["decrease", "increase"].map((way) => `[data-instance="font-slider-${way}"]`) as [
    string,
    string,
  ];
  const [least, stillLeast] = [sizesAfter(smaller, 40), sizesAfter(smaller, 1)];
  const [most, stillMost] = [sizesAfter(larger, 40), sizesAfter(larger, 1)];
  expect([stillLeast, stillMost]).toEqual([least, most]);
  expect([sizesAfter(".step-track-rail", 1), sizesAfter(".step-track-rail", 1)]).toEqual([least, least + 1]);
  expect(least).toBeLessThan(20);
});

// @vitest-environment happy-dom
import { act, useState } from "react";
import { expect, test, vi } from "vitest";
import { keepPressesTogether } from "#design/interaction/keepPressesTogether.ts";
import { byTestId, doubleClick } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { DockTimeline, formatClock } from "./DockTimeline.tsx";
import type { ReaderAudio } from "./useReaderAudio.ts";

test("the timeline is moved by a press on it and by the arrows, which turn no page then, and never beyond its ends", async () => {
  const seekBook = vi.fn();
  const timeline = async (position: number) => {
    const audio = { position, synthesized: 1, bookElapsedSec: 0, bookTotalSec: 60, sentence: "", seekBook };
    await showScreen(<DockTimeline audio={audio as unknown as ReaderAudio} notice={{ text: "" } as never} />);
    const scrubber = [...document.querySelectorAll<HTMLElement>("[data-testid=dock-scrubber]")].at(-1)!;
    vi.spyOn(scrubber, "getBoundingClientRect").mockReturnValue(new DOMRect(100, 0, 200, 10));
    return scrubber;
  };
  const isUsedUp = (target: Element, key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    act(() => void target.dispatchEvent(event));
    return event.defaultPrevented;
  };
  const middle = await timeline(0.5);
  const { style } = middle.querySelector<HTMLElement>(".corvane-dock-track")!;
  expect(["played", "baked"].map((part) => style.getPropertyValue(`--dock-${part}`))).toEqual(["50%", "50%"]);
  expect(middle.getAttribute("aria-valuenow")).toBe("50");
  expect(["ArrowRight", "ArrowLeft", "a"].map((key) => isUsedUp(middle, key))).toEqual([true, true, false]);
  act(() => void middle.dispatchEvent(new MouseEvent("click", { clientX: 150, bubbles: true })));
  isUsedUp(await timeline(0.99), "ArrowRight");
  isUsedUp(await timeline(0.01), "ArrowLeft");
  expect(seekBook.mock.calls.flat()).toEqual([0.52, 0.48, 0.25, 1, 0]);
});

/** Shows the player's line with something that is begun and paused by the same button. */
function Dock() {
  const [isBegun, setBegun] = useState(false);
  const action = { testId: "act", label: isBegun ? "Pause" : "Generate", onClick: () => setBegun(!isBegun) };
  return <DockTimeline audio={{} as ReaderAudio} notice={{ text: "", action } as never} />;
}

test('a double click on "Generate" doesn\'t pause at once what it has begun', async () => {
  await showScreen(<Dock />);
  keepPressesTogether();
  doubleClick(byTestId("act"));
  expect(byTestId("act").textContent).toBe("Pause");
});

test.each([
  [0, "00:00"],
  [59.9, "00:59"],
  [3725, "62:05"],
])("%d seconds are %s", (seconds, text) => {
  expect(formatClock(seconds)).toBe(text);
});

// @vitest-environment happy-dom
import { act } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { tWithMessages } from "#core/base/locale/messages.ts";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { bumpTourEpoch, markTourScript, registerTourReset, stopTourWalking } from "#core/home/tour/tourScript.ts";
import { readTourState, saveTourState } from "#core/home/tour/tourState.ts";
import { useReaderDialogs } from "#core/reader/useReaderDialogs.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { useAuthStore } from "#core/session/useAuthStore.ts";
import { byTestId, click, press, settle } from "#design/testing/render.ts";
import { showScreen } from "#screens/testing/showScreen.tsx";
import { TourLayer } from "./TourLayer.tsx";

vi.mock("#core/home/bookshelf.ts", () => ({ loadShelfPage: async () => ({ books: [{ id: "b1" }] }) }));

beforeEach(() => {
  for (const level of ["info", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  Object.assign(document, { getAnimations: () => [], elementFromPoint: () => null });
  installMemoryPlatform();
  useAuthStore.setState({ user: { id: "ann" } as never });
});
// A new epoch ends whatever a step has begun.
afterEach(() => void bumpTourEpoch());

const bubble = () => document.querySelector("[data-testid=tour-bubble]");
async function showTour(at: string): Promise<void> {
  saveTourState({ at });
  await showScreen(<TourLayer />);
  await expect.poll(bubble).not.toBeNull();
}

test("the way back closes what the step has opened, and ends at the first step", async () => {
  const reset = vi.fn();
  registerTourReset({ reset });
  await showTour("discover");
  const opened = { activePanel: "notes", searchOpen: true, selectedWord: { word: "Wald" }, selectedText: {} };
  act(() => useReaderStore.setState(opened as never));
  act(() => useReaderDialogs.getState().open("aiSettings", true));
  getSelection()?.selectAllChildren(bubble()!);
  for (const _press of [1, 2]) {
    click(document.querySelector<HTMLElement>(".tour-back") ?? document.body);
    await settle();
    expect(readTourState().at).toBe("shelf");
  }
  expect(reset).toHaveBeenCalled();
  expect(useReaderStore.getState()).toMatchObject({
    ...{ activePanel: "none", searchOpen: false, selectedWord: null, selectedText: null },
  });
  expect([useReaderDialogs.getState().inputs, getSelection()?.rangeCount]).toEqual([{}, 0]);
});

test("each step's button leads to the next step, and the last one's ends the tour", async () => {
  await showTour("discover");
  const texts = (["title", "body", "cta"] as const).map((part) => tWithMessages("en", `tour.discover.${part}`));
  expect(bubble()?.textContent).toBe(["02 / 15", ...texts, "Skip tour"].join(""));
  click(byTestId("tour-next"));
  await settle();
  expect(readTourState()).toEqual({ at: "upload", walking: true });
  act(() => void bumpTourEpoch());
  act(() => saveTourState({ at: "begin" }));
  await settle();
  expect([byTestId("tour-step").textContent, byTestId("tour-next").textContent]).toEqual(["15 / 15", "Finish"]);
  click(byTestId("tour-next"));
  await settle();
  expect([readTourState(), bubble()]).toEqual([{ done: true }, null]);
});

test("a step whose script has ended elsewhere leads to its screen, but not before", async () => {
  const { visited } = installMemoryPlatform();
  markTourScript("review", true);
  await showTour("review");
  await settle();
  expect(visited).toEqual([]);
  act(() => stopTourWalking());
  await settle();
  expect(visited).toEqual(["/review"]);
});

test("a tour is over for whoever skips it, and nobody sees one before the sign-in", async () => {
  await showTour("discover");
  act(() => useAuthStore.setState({ user: null }));
  expect(bubble()).toBeNull();
  act(() => useAuthStore.setState({ user: { id: "ann" } as never }));
  await settle();
  click(byTestId("tour-skip"));
  await settle();
  expect([readTourState(), bubble()]).toEqual([{ done: true }, null]);

  act(() => saveTourState({ at: "notes" }));
  await settle();
  press(document.body, "Escape");
  await settle();
  expect([readTourState(), bubble()]).toEqual([{ done: true }, null]);
});

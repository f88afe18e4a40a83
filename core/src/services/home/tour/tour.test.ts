// @vitest-environment happy-dom
import { readFileSync } from "node:fs";
import { glob } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { installMemoryPlatform } from "#core/base/registry/testing/memoryPlatform.ts";
import { forgetPersonalState } from "#core/session/onPersonLeaves.ts";
import { pushTourEscape } from "./tourEscape.ts";
import {
  assertTourToken,
  isTourScriptFor,
  isTourWalking,
  markTourScript,
  registerTourReset,
  resetTourScene,
  stopTourWalking,
  subscribeTourScript,
  TourScriptDropped,
  tourToken,
} from "./tourScript.ts";
import {
  currentTourStepKey,
  queueTour,
  readTourState,
  replayTour,
  saveTourState,
  subscribeTourState,
} from "./tourState.ts";
import { tourStepCounter, tourStepsFor, tourStepTargets } from "./tourSteps.ts";

/**
 * Replaced before each test, so no test finds what another has stored.
 */
let storage: Map<string, string>;
beforeEach(() => {
  ({ storage } = installMemoryPlatform());
});

test("an installed program shows three steps more", () => {
  // The counter takes a step's index from zero and shows it from one, with two digits: 0 of 15
  // becomes "01 / 15".
  expect([tourStepsFor(false).length, tourStepsFor(true).length, tourStepCounter(0, 15)]).toEqual([12, 15, "01 / 15"]);
});

test("each step leads to something that a screen has marked for it, once there is a book to read", async () => {
  const root = join(import.meta.dirname, "../../../../..");
  const marked = new Set<string | undefined>();
  for await (const path of glob("screens/**/*.tsx", { cwd: root })) {
    const code = readFileSync(join(root, path), "utf8");
    // Reads the markers from the source text, so it finds only values written out in double
    // quotes, not ones computed in braces.
    for (const [, target] of code.matchAll(/tour[\w-]*="([\w-]+)"/gi)) marked.add(target);
  }
  // A step can have several targets. Its own and the last of its list are checked.
  const targets = tourStepsFor(true).flatMap((step) => [step.target, tourStepTargets(step).at(-1)?.target]);
  // Comparing the missing names with an empty list makes a failure say which ones they are.
  expect(targets.filter((target) => !marked.has(target))).toEqual([]);
  const pathsWith = (bookId: string | null) => tourStepsFor(true).map(({ path }) => path({ bookId, installed: true }));
  expect(pathsWith("b1").filter((path) => path?.startsWith("/read/"))).toEqual(Array(7).fill("/read/b1"));
  // The same seven steps that lead into the book have no path without one.
  expect(pathsWith(null).filter((path) => path === null)).toHaveLength(7);
});

test("a new account gets its tour whoever had one before; a damaged record is none; the next person inherits none", () => {
  forgetPersonalState();
  expect(readTourState()).toEqual({});
  saveTourState({ at: "notes", done: true });
  expect(currentTourStepKey()).toBeNull();
  const told = vi.fn();
  const stop = subscribeTourState(told);
  queueTour();
  // Ends the subscription after one change, so the changes that follow must not raise the count
  // checked at the end.
  stop();
  expect(currentTourStepKey()).toBe("shelf");
  forgetPersonalState();
  // That the tour was done outlives the change of person, but the step it stood at doesn't.
  expect(readTourState()).toEqual({ done: true });
  replayTour();
  expect(currentTourStepKey()).toBe("shelf");
  // The first is cut off and can't be parsed; the second parses well but holds no object.
  for (const damaged of ['{"at":', "null"]) {
    storage.set("corvane-tour", damaged);
    expect(currentTourStepKey()).toBeNull();
  }
  expect(told).toHaveBeenCalledOnce();
});

test("a script ends at its next look once the tour has moved on", () => {
  const token = tourToken();
  assertTourToken(token);
  resetTourScene();
  // The reset makes tokens handed out before it invalid, which is how a running script learns that
  // it must stop.
  expect(() => assertTourToken(token)).toThrow(TourScriptDropped);
});

test("a step's script is told from others, and its end closes what it has opened", () => {
  const [told, reset] = [vi.fn(), vi.fn()];
  const stops = [subscribeTourScript(told), registerTourReset({ reset })];
  const state = () => [isTourScriptFor("lookup"), isTourScriptFor("notes"), isTourWalking()];
  markTourScript("lookup", true);
  expect(state()).toEqual([true, false, true]);
  stopTourWalking();
  expect(state()).toEqual([true, false, false]);
  resetTourScene();
  expect(state()).toEqual([false, false, false]);
  // Listeners were told of the start, the end of the walking and the reset, three times in all;
  // the reset handler ran only for the last.
  expect([told.mock.calls.length, reset.mock.calls.length]).toEqual([3, 1]);
  for (const stop of stops) stop();
  resetTourScene();
  expect([told.mock.calls.length, reset.mock.calls.length]).toEqual([3, 1]);
});

test("no key reaches the page during the tour, but Tab the bubble's buttons, which work; Escape calls the newest handler", () => {
  const pressed = vi.fn();
  document.body.innerHTML =
    '<button id="page"></button><div data-testid="tour-bubble"><button id="next" data-testid="tour-next"></button></div>';
  document.addEventListener("keydown", pressed);
  // dispatchEvent returns false once preventDefault() was called, so the result of press tells
  // whether the key was held back.
  const press = (id: string, key: string) =>
    document.getElementById(id)?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  const [first, ended, second] = [vi.fn(), vi.fn(), vi.fn()];
  const [removeFirst, removeEnded, removeSecond] = [first, ended, second].map(pushTourEscape);
  // Removed from the middle, which must leave the handlers on both sides in place.
  removeEnded?.();
  expect([press("page", "Enter"), press("next", "Enter")], "which does something").toEqual([false, true]);
  press("page", "Tab");
  expect(document.activeElement?.id).toBe("next");
  // Only Enter on the bubble's button came through; Enter and Tab on the page were stopped before
  // this listener.
  expect(pressed).toHaveBeenCalledTimes(1);
  // Escape is caught even inside the bubble, and goes to the second handler alone.
  press("next", "Escape");
  removeSecond?.();
  press("page", "Escape");
  expect([first.mock.calls.length, second.mock.calls.length, pressed.mock.calls.length]).toEqual([1, 1, 1]);
  // With the last handler gone the guard is lifted, so the next Enter reaches the page again.
  removeFirst?.();
  press("page", "Enter");
  expect(pressed).toHaveBeenCalledTimes(2);
});

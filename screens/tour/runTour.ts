import { clientLogger } from "#core/base/logging/clientLogger.ts";
import { platform } from "#core/base/registry/platform.ts";
import {
  bumpTourEpoch,
  isTourWalking,
  markTourScript,
  stopTourWalking,
  TourScriptDropped,
  type TourToken,
  tourToken,
} from "#core/home/tour/tourScript.ts";
import { readTourState, saveTourState } from "#core/home/tour/tourState.ts";
import { type TourStep, tourStepTargets } from "#core/home/tour/tourSteps.ts";
import { hasSkeleton, isAnimating, queryOne } from "#design/tour/pageDriver.ts";
import { firstShelfBookId } from "./starterBook.ts";
import { waitUntil } from "./tourDriver.ts";
import { finishTourScene, TOUR_SCRIPTS, type TourScriptPart } from "./tourScripts.ts";

const ARRIVAL_PATIENCE_MS = 30_000;
const REVEAL_PATIENCE_MS = 60_000;
const REVEAL_AFTER_SHOW_MS = 1500;

/** Ends what `from` has begun and goes to `to`, or back to the shelf when that was the last step. */
export async function advanceTour(from: TourStep | null, to: TourStep | null): Promise<void> {
  if (from) await playTourScript(from, "next", tourToken());
  bumpTourEpoch();
  const token = tourToken();
  saveTourState(to ? { at: to.key, walking: true } : { done: true });
  if (to) await enterTourStep(to, token);
  else await runTourPart("finish", () => finishTourScene(token));
}

/** `isResumed`: after a reload on the way, the step's target may be there already. */
export async function enterTourStep(step: TourStep, token: TourToken, isResumed = false): Promise<void> {
  markTourScript(step.key, true);
  const isThere = isResumed && tourTargetPresent(step);
  if (!isThere && !(await playTourScript(step, "enter", token))) return;
  const hasArrived = () => tourTargetPresent(step);
  if (!(await runTourPart("arrive", () => waitUntil(token, hasArrived, ARRIVAL_PATIENCE_MS)))) return;
  saveTourState({ at: step.key });
  await revealTourStep(step, token);
}

export async function showTourStep(step: TourStep): Promise<void> {
  markTourScript(step.key, true);
  await revealTourStep(step, tourToken());
}

/** Uses the feature, and shows the bubble once what it points at stands still. */
async function revealTourStep(step: TourStep, token: TourToken): Promise<void> {
  let shownAt = Number.POSITIVE_INFINITY;
  const shown = playTourScript(step, "show", token).finally(() => {
    shownAt = performance.now();
  });
  const isSettled = settledChecker(step);
  const isReady = () => {
    const target = targetElement(step.target);
    const isLate = performance.now() - shownAt > REVEAL_AFTER_SHOW_MS && !(target && hasSkeleton(target));
    return isSettled() || isLate;
  };
  if (await runTourPart("reveal", () => waitUntil(token, isReady, REVEAL_PATIENCE_MS))) stopTourWalking();
  await shown;
}

/** False once the tour has moved on. */
async function playTourScript({ key }: TourStep, part: TourScriptPart, token: TourToken): Promise<boolean> {
  const script = TOUR_SCRIPTS[key]?.[part];
  if (!script) return true;
  clientLogger.info("[tour] play", { key, part });
  return runTourPart(`${key}.${part}`, () => script(token));
}

/** A part that fails doesn't hold up the tour. */
async function runTourPart(what: string, part: () => Promise<unknown>): Promise<boolean> {
  try {
    await part();
    return true;
  } catch (error) {
    if (!(error instanceof TourScriptDropped)) {
      clientLogger.report.error("[tour] script failed", error, { what });
      return true;
    }
    clientLogger.info("[tour] script dropped, step moved on", { what });
    return false;
  }
}

/** Tells from one look to the next whether the step's target stands still. */
function settledChecker({ target }: TourStep): () => boolean {
  let before = "";
  return () => {
    const element = targetElement(target);
    const { x = 0, y = 0, width = 0, height = 0 } = element?.getBoundingClientRect() ?? {};
    const box = width >= 1 && height >= 1 ? [x, y, width, height].join() : "";
    const stands = box !== "" && box === before;
    before = box;
    return stands && element !== null && !isAnimating(element) && !hasSkeleton(element);
  };
}

/** Goes to the screen that the step is about, when it isn't on this one. Once: a target may never come. */
export async function jumpToStepRoute(step: TourStep): Promise<void> {
  const { walking, jumped } = readTourState();
  if (tourTargetPresent(step) || isTourWalking() || walking) return;
  const isInReader = step.path({ bookId: "", installed: true })?.startsWith("/read/");
  const bookId = isInReader ? ((await firstShelfBookId()) ?? null) : null;
  const path = step.path({ bookId, installed: platform.installed });
  if (path === null || isOnPath(path) || tourTargetPresent(step)) return;
  if (jumped === step.key) {
    clientLogger.info("[tour] target missing after jump, not jumping again", { step: step.key, path });
    return;
  }
  clientLogger.info("[tour] jump to step route", { step: step.key, path });
  saveTourState({ ...readTourState(), jumped: step.key });
  platform.navigate(path);
}

function isOnPath(path: string): boolean {
  const wanted = new URL(path, location.origin);
  const here = new URL(location.href);
  const isSameQuery = [...wanted.searchParams].every(([name, value]) => here.searchParams.get(name) === value);
  return wanted.pathname === here.pathname && isSameQuery;
}

function tourTargetPresent(step: TourStep): boolean {
  return tourStepTargets(step).some(({ target }) => targetElement(target) !== null);
}

function targetElement(target: string): HTMLElement | null {
  return queryOne(`[data-tour-target="${target}"]`);
}

import { analytics } from "#core/base/analytics/analytics.ts";
import { TourStart } from "#core/base/analytics/analyticsEvents.ts";
import { platform } from "#core/base/registry/platform.ts";
import { onPersonLeaves } from "#core/session/onPersonLeaves.ts";
import { FIRST_TOUR_STEP } from "./tourSteps.ts";

const TOUR_STATE_KEY = "corvane-tour";

/** How far the tour has come. It outlives a reload. */
export interface TourState {
  at?: string;
  /** The tour is still on its way to the step, whose target wasn't on screen yet. */
  walking?: boolean;
  done?: boolean;
  /** The step whose screen was gone to already: a target that never comes must not lead there again and again. */
  jumped?: string;
}

const listeners = new Set<() => void>();

export function readTourState(): TourState {
  try {
    const stored: unknown = JSON.parse(platform.storage.get(TOUR_STATE_KEY) ?? "{}");
    return typeof stored === "object" && stored !== null ? stored : {};
  } catch {
    return {};
  }
}

export function saveTourState(state: TourState): void {
  platform.storage.set(TOUR_STATE_KEY, JSON.stringify(state));
  for (const listener of [...listeners]) listener();
}

export function subscribeTourState(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function currentTourStepKey(): string | null {
  const { at, done } = readTourState();
  return done || !at ? null : at;
}

/** For a new account, before its first screen. A tour that somebody else has ended begins again. */
export function queueTour(): void {
  startTour("new-account");
}

export function replayTour(): void {
  startTour("replay");
}

function startTour(trigger: "new-account" | "replay"): void {
  analytics.track(TourStart, { trigger });
  saveTourState({ at: FIRST_TOUR_STEP });
}

// A tour that was left half-way is nothing for the next person.
onPersonLeaves({
  forget: () => {
    if (currentTourStepKey()) saveTourState({ done: true });
  },
});

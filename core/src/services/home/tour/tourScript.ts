/**
 * The tour's scripts go on while screens come and go. Each knows the epoch that it began in: once the tour has moved on, it
 * ends at its next wait.
 */
export interface TourToken {
  epoch: number;
}

export class TourScriptDropped extends Error {
  override name = "TourScriptDropped";
}

interface RunningScript {
  key: string;
  epoch: number;
  /** The bubble stays hidden until the step's target is there. */
  walking: boolean;
}

let epoch = 0;
let running: RunningScript | null = null;
const listeners = new Set<() => void>();

const notify = () => {
  for (const listener of [...listeners]) listener();
};

export function bumpTourEpoch(): number {
  epoch += 1;
  notify();
  return epoch;
}

export function tourToken(): TourToken {
  return { epoch };
}

export function assertTourToken(token: TourToken): void {
  if (token.epoch !== epoch) throw new TourScriptDropped("the tour has moved on");
}

export function markTourScript(key: string, walking: boolean): void {
  running = { key, epoch, walking };
  notify();
}

export function isTourScriptLive(): boolean {
  return running?.epoch === epoch;
}

export function isTourScriptFor(key: string): boolean {
  return isTourScriptLive() && running?.key === key;
}

export function isTourWalking(): boolean {
  return isTourScriptLive() && running?.walking === true;
}

export function stopTourWalking(): void {
  if (running) running.walking = false;
  notify();
}

export function subscribeTourScript(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

interface TourResetHandler {
  reset?: () => void;
}

const resetHandlers = new Set<TourResetHandler>();

/** A screen closes what a step has opened there. */
export function registerTourReset(handler: TourResetHandler): () => void {
  resetHandlers.add(handler);
  return () => resetHandlers.delete(handler);
}

export function resetTourScene(): void {
  bumpTourEpoch();
  for (const handler of [...resetHandlers]) handler.reset?.();
}

import type { CorvaneBridge } from "#bridge/CorvaneBridge.ts";

/** The shell's object in the page; absent outside the desktop program, so callers fall back quietly. */
export function shellBridge(): CorvaneBridge | undefined {
  return (globalThis as { corvane?: CorvaneBridge }).corvane;
}

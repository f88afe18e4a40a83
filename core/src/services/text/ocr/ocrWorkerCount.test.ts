/*
 * Stubs the browser's thread count and memory to check the worker count: 4 threads less the 2
 * spared give 2 workers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ocrWorkerCount } from "./ocrWorkerCount.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each([
  [1, 8, 1],
  [4, 8, 2],
  [32, undefined, 6],
  [32, 4, 2],
  [3, 4, 1],
])("%i threads and %s GB read with %i workers", (hardwareConcurrency, deviceMemory, workers) => {
  vi.stubGlobal("navigator", { hardwareConcurrency, deviceMemory });
  expect(ocrWorkerCount()).toBe(workers);
});

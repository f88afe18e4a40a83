/*
 * Checks how `consoleLogTogether` gathers lines into few console calls without changing their
 * order, with the console's `info` and `warn` replaced by recorders.
 */
import { expect, test, vi } from "vitest";
import { consoleLogTogether } from "./clientLogger.ts";

test("lines that come together are printed in order: texts in one call, warnings and errors as they are", () => {
  const printed: unknown[][] = [];
  for (const channel of ["info", "warn"] as const) {
    vi.spyOn(console, channel).mockImplementation((...args) => printed.push([channel, ...args]));
  }
  const error = new Error("gone");
  consoleLogTogether([
    ["info", ["[a] one", { page: 1, next: null }]],
    ["info", ["[b] two", 2, undefined]],
    ["warn", ["[c] three", error, { page: 3 }]],
    ["info", ["[d] four", error]],
    ["info", ["[e] five"]],
  ]);
  // The warning first flushes the two texts gathered before it. "[d] four" is an info line but
  // holds an Error, so it is printed alone and the console gets the error object itself.
  expect(printed).toEqual([
    ["info", "[corvane]", '[a] one {"page":1,"next":null}\n[corvane] [b] two 2 undefined'],
    ["warn", "[corvane]", "[c] three", error, '{"page":3}'],
    ["info", "[corvane]", "[d] four", error],
    ["info", "[corvane]", "[e] five"],
  ]);
});

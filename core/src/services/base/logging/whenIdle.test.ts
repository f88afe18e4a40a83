// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { whenIdle } from "./whenIdle.ts";

test("lines wait for an idle window, in order; an error or the end of the window brings them at once", () => {
  const idle: IdleRequestCallback[] = [];
  vi.stubGlobal("requestIdleCallback", (callback: IdleRequestCallback) => idle.push(callback));
  const written: unknown[] = [];
  const write = whenIdle((lines: readonly ["info" | "error", unknown][]) => {
    for (const [, line] of lines) written.push(line);
  });
  const giveTime = (ms: number) => idle.shift()?.({ didTimeout: ms === 0, timeRemaining: () => ms });

  const numbers = Array.from({ length: 50 }, (_, index) => index);
  for (const line of numbers) write("info", line);
  expect(written).toEqual([]);
  giveTime(0);
  expect(written.length).toBeLessThan(50);
  giveTime(50);
  expect(written).toEqual(numbers);
  expect(idle).toEqual([]);

  written.length = 0;
  write("info", "c");
  write("error", "d");
  expect(written).toEqual(["c", "d"]);
  write("info", "e");
  window.dispatchEvent(new Event("pagehide"));
  expect(written).toEqual(["c", "d", "e"]);
});

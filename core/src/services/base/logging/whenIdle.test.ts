// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { whenIdle } from "./whenIdle.ts";

test("lines wait for an idle window, in order; an error or the end of the window brings them at once", () => {
  const idle: IdleRequestCallback[] = [];
  vi.stubGlobal("requestIdleCallback", (callback: IdleRequestCallback) => idle.push(callback));
  const written: unknown[] = [];
  const write = whenIdle((_level, args: unknown[]) => written.push(...args));
  const giveTime = (ms: number) => idle.shift()?.({ didTimeout: ms === 0, timeRemaining: () => ms });

  write("info", ["a"]);
  write("info", ["b"]);
  expect(written).toEqual([]);
  giveTime(0);
  expect(written).toEqual(["a"]);
  giveTime(50);
  expect(written).toEqual(["a", "b"]);
  expect(idle).toEqual([]);

  write("warn", ["c"]);
  write("error", ["d"]);
  expect(written).toEqual(["a", "b", "c", "d"]);
  write("info", ["e"]);
  window.dispatchEvent(new Event("pagehide"));
  expect(written).toEqual(["a", "b", "c", "d", "e"]);
});

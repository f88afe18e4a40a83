import { EventEmitter } from "node:events";
import type { WebContents } from "electron";
import { expect, test, vi } from "vitest";
import { reviveCrashedPage } from "./reviveCrashedPage.ts";

test("a page whose process ends is loaded anew, unless that only goes on", () => {
  const page = Object.assign(new EventEmitter(), { reload: vi.fn() });
  const clock = vi.spyOn(performance, "now");
  reviveCrashedPage(page as unknown as WebContents);
  const reloadsAfter = (second: number, reason: string) => {
    clock.mockReturnValue(second * 1000);
    page.emit("render-process-gone", {}, { reason });
    return page.reload.mock.calls.length;
  };
  expect(reloadsAfter(0, "clean-exit")).toBe(0);
  expect(reloadsAfter(1, "crashed")).toBe(1);
  expect(reloadsAfter(20, "oom")).toBe(1);
  expect(reloadsAfter(100, "oom")).toBe(2);
  clock.mockRestore();
});

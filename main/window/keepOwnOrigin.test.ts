import { EventEmitter } from "node:events";
import type { WebContents } from "electron";
import { beforeEach, expect, test, vi } from "vitest";
import { keepOwnOrigin } from "./keepOwnOrigin.ts";

const opened = vi.hoisted(() => [] as string[]);
vi.mock("electron", () => ({
  app: { isPackaged: false, getPath: () => "/dev/null" },
  shell: { openExternal: async (url: string) => void opened.push(url) },
}));

type OpenHandler = (details: { url: string }) => { action: string };

class Page extends EventEmitter {
  openHandler?: OpenHandler;
  setWindowOpenHandler(handler: OpenHandler) {
    this.openHandler = handler;
  }
  /** Whether the window would leave its page for the address. */
  leavesFor(url: string, event = "will-navigate", isMainFrame = true): boolean {
    let stays = false;
    this.emit(event, { url, isMainFrame, preventDefault: () => (stays = true) });
    return !stays;
  }
}

const page = new Page();
keepOwnOrigin(page as unknown as WebContents);
beforeEach(() => opened.splice(0));

test.each([
  ["app://corvane/login", true, false],
  ["app://corvane.example/", false, false],
  ["https://example.org/", false, true],
  ["mailto:a@example.org", false, true],
  ["file:///etc/passwd", false, false],
  ["about:blank", false, false],
])("%s: loads in the window %s, opens outside %s", (url, loads, outside) => {
  expect(page.leavesFor(url)).toBe(loads);
  expect(opened).toEqual(outside ? [url] : []);
  expect(page.leavesFor(url, "will-redirect")).toBe(loads);
  // A frame inside the page may load it, since it finds no bridge there.
  expect(page.leavesFor(url, "will-redirect", false)).toBe(true);
});

test("no page gets a window of its own", () => {
  expect(page.openHandler?.({ url: "https://example.org/" })).toEqual({ action: "deny" });
  expect(page.openHandler?.({ url: "app://corvane/login" })).toEqual({ action: "deny" });
  expect(opened).toEqual(["https://example.org/"]);
});
